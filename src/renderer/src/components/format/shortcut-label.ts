/** A shortcut of the window as its keys are called on this computer: "Cmd K" or "Ctrl K" */
export function shortcutLabel(key: string, separator = ' '): string {
  const modifier = navigator.platform.startsWith('Mac') ? 'Cmd' : 'Ctrl';
  return modifier + separator + key;
}
