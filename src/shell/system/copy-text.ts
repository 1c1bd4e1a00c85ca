import type { ShellWindow } from '../window/shell-window.ts';
import { runTool } from './run-tool.ts';

const TOOLS: Partial<Record<NodeJS.Platform, [command: string, ...args: string[]][]>> = {
  linux: [['wl-copy'], ['xclip', '-selection', 'clipboard'], ['xsel', '--clipboard', '--input']],
  darwin: [['pbcopy']],
  win32: [['clip.exe']],
};

/** Puts plain text on the clipboard, through the window where it can. False when there is no way. */
export async function copyText(text: string, window: ShellWindow | null): Promise<boolean> {
  if (window?.isOpen && (await window.run(copyInPage, text)).value === true) return true;
  for (const [command, ...args] of TOOLS[process.platform] ?? []) {
    // Windows takes other text than its own wide characters for an old code page.
    const input = process.platform === 'win32' ? Buffer.from(`\ufeff${text}`, 'utf16le') : text;
    const result = await runTool(command, args, { input });
    if (result?.code === 0) return true;
  }
  return false;
}

interface CopyEvent {
  clipboardData: { setData(type: string, text: string): void };
  preventDefault(): void;
  stopImmediatePropagation(): void;
}
declare const document: {
  addEventListener(event: string, listener: (event: CopyEvent) => void, capture: boolean): void;
  removeEventListener(event: string, listener: (event: CopyEvent) => void, capture: boolean): void;
  execCommand(command: string): boolean;
};

/** Runs in the page. A browser says no while its window is minimised. */
function copyInPage(text: string): boolean {
  const fill = (event: CopyEvent) => {
    event.clipboardData.setData('text/plain', text);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  document.addEventListener('copy', fill, true);
  const isCopied = document.execCommand('copy');
  document.removeEventListener('copy', fill, true);
  return isCopied;
}
