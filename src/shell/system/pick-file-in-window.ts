import type { ShellWindow } from '../window/shell-window.ts';
import type { FileRequest } from './dialog-tools.ts';

/** The window's own file picker, for computers without a program for native dialogs. */
export async function pickFileInWindow(
  window: ShellWindow,
  { extensions }: FileRequest,
): Promise<string | null> {
  const accept = (extensions ?? []).map((extension) => `.${extension}`).join();
  const file = await window.run(pickFile, accept);
  return file.objectId ? window.pathOf(file) : null;
}

declare const document: {
  createElement(name: 'input'): {
    type: string;
    accept: string;
    files: unknown[];
    addEventListener(event: string, listener: () => void): void;
    click(): void;
  };
};

/** Runs in the page. */
function pickFile(accept: string): Promise<unknown> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.addEventListener('change', () => resolve(input.files[0]));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}
