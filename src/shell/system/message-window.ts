import type { ShellSettings } from '../settings.ts';
import { escapeHtml } from '../window/escape-html.ts';
import { openWindow } from '../window/open-window.ts';
import type { Message, Question } from './dialog-tools.ts';

const ADDRESS = 'message://window/';
const WIDTH = 520;

const STYLE = `
:root { color-scheme: light dark; font: 14px/1.5 system-ui, sans-serif }
body { margin: 0; padding: 20px; height: 100vh; box-sizing: border-box; display: flex; flex-direction: column }
h1 { font-size: 16px; margin: 0 0 12px }
p { margin: 0; flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere }
div { display: flex; justify-content: flex-end; gap: 8px; padding-top: 16px }
button { font: inherit; padding: 6px 16px }`;

const SCRIPT = `
const buttons = [...document.querySelectorAll('button')];
for (const button of buttons) button.onclick = () => dialog.answer(button.value === 'accept');
addEventListener('keydown', (event) => { if (event.key === 'Escape') dialog.answer(false); });
buttons[0].focus();`;

const FILES: Record<string, [type: string, body: string]> = {
  '/style.css': ['text/css', STYLE],
  '/script.js': ['text/javascript', SCRIPT],
};

/** A message box of our own, for computers without a program for native ones. */
export async function askInWindow(settings: ShellSettings, message: Message | Question): Promise<boolean> {
  let accepted = false;
  const lines = (message.detail ?? '')
    .split('\n')
    .reduce((sum, line) => sum + 1 + Math.floor(line.length / 70), 0);
  const size = { width: WIDTH, height: Math.min(170 + 21 * lines, 600) };
  const window = await openWindow(settings, {
    title: message.title,
    background: 'Canvas',
    size,
    minSize: { width: 300, height: 150 },
    address: ADDRESS,
    source: {
      serve(address) {
        const [type, body] = FILES[new URL(address).pathname] ?? ['text/html; charset=utf-8', page(message)];
        return { status: 200, headers: { 'Content-Type': type }, body };
      },
    },
    bridge: {
      global: 'dialog',
      script: (port) => ({ answer: (accept: boolean) => port.call('answer', accept) }),
      onCall(_channel, accept) {
        accepted = accept === true;
        window.close();
      },
    },
    passing: true,
  });
  await new Promise((resolve) => window.once('closed', resolve));
  return accepted;
}

function page(message: Message | Question): string {
  const buttons =
    'accept' in message
      ? `<button value=refuse>${escapeHtml(message.refuse)}</button><button value=accept>${escapeHtml(message.accept)}</button>`
      : '<button value=refuse>OK</button>';
  return `<!doctype html><title>${escapeHtml(message.title)}</title><link rel=stylesheet href=/style.css>
<h1>${escapeHtml(message.message)}</h1><p>${escapeHtml(message.detail ?? '')}</p><div>${buttons}</div>
<script type=module src=/script.js></script>`;
}
