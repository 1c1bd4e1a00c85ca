/** Whether something lies over the screens that has the keyboard for itself. */
export function isDialogOpen(): boolean {
  return document.querySelector('[aria-modal="true"], [role="dialog"], [role="alertdialog"]') !== null;
}
