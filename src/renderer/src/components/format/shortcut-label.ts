/** A shortcut of the window as its keys are called on this computer: "Cmd K" or "Ctrl K" */
export function shortcutLabel(key: string, separator = ' '): string {
  return (isMac() ? 'Cmd' : 'Ctrl') + separator + key;
}

export function enterKeyLabel(): string {
  return isMac() ? 'Return' : 'Enter';
}

function isMac(): boolean {
  return navigator.platform.startsWith('Mac');
}
