import { useEffect } from 'react';

type Control = HTMLElement & { disabled?: boolean };

/**
 * Gives the keyboard back to a control that could not be used for a moment, such as the button of what is being done.
 * The browser takes it from whatever is disabled, and would begin anew at the top of the window.
 */
export function useReturnedFocus(): void {
  useEffect(() => {
    let paused: Control | null = null;
    const observer = new MutationObserver((changes) => {
      for (const control of changes.map(({ target }) => target as Control)) {
        if (control.disabled) {
          if (control === document.activeElement) paused = control;
        } else if (control === paused) {
          paused = null;
          if (document.activeElement === document.body) control.focus({ preventScroll: true });
        }
      }
    });
    observer.observe(document.body, { subtree: true, attributeFilter: ['disabled'] });
    return () => observer.disconnect();
  }, []);
}
