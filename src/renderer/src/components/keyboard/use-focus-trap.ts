import { type RefObject, useEffect, useEffectEvent } from 'react';

type ElementRef = RefObject<HTMLElement | null>;

interface FocusTrapOptions {
  /** Takes focus on opening; the first focusable element when absent. */
  initialFocus?: ElementRef;
  /** Without it, Escape is left to the page. */
  onEscape?: () => void;
  /** False leaves focus where it is on closing. */
  returnFocus?: boolean;
  /** Takes focus on closing when the control that opened the trap is gone. */
  fallbackFocus?: () => HTMLElement | null | undefined;
}

const FOCUSABLE = [
  'a[href]',
  'button:enabled',
  'input:enabled:not([type="hidden"])',
  'select:enabled',
  'textarea:enabled',
  'summary',
  '[tabindex]',
]
  .map((kind) => `${kind}:not([tabindex="-1"])`)
  .join();

/** The open traps in the order they opened. Only the last one answers keys. */
const trapStack: symbol[] = [];

/** Keeps the keyboard inside a dialog, drawer or popover while it is open. */
export function useFocusTrap(container: ElementRef, active: boolean, options: FocusTrapOptions = {}): void {
  const latest = useEffectEvent(() => options);

  useEffect(() => {
    if (!active) return;
    const trap = Symbol('focus trap');
    trapStack.push(trap);
    const opener = focusedElement();
    if (container.current) focusInside(container.current, latest().initialFocus?.current);

    function onKeyDown(event: KeyboardEvent) {
      const { onEscape } = latest();
      if (!container.current || trapStack.at(-1) !== trap) return;
      if (event.key === 'Tab') cycle(event, container.current);
      if (event.key !== 'Escape' || !onEscape) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      onEscape();
    }
    // Capturing: ahead of the shortcuts of the screens, wherever focus is.
    document.addEventListener('keydown', onKeyDown, true);

    return () => {
      document.removeEventListener('keydown', onKeyDown, true);
      trapStack.splice(trapStack.indexOf(trap), 1);
      const { returnFocus = true, fallbackFocus } = latest();
      if (!returnFocus) return;
      const next = opener?.isConnected ? opener : fallbackFocus?.();
      next?.focus({ preventScroll: true });
    };
  }, [container, active]);
}

/** What the Tab key stops at, in its order. */
export function focusableIn(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.checkVisibility() && !element.closest('[inert], [aria-hidden="true"]'),
  );
}

function focusInside(container: HTMLElement, wanted: HTMLElement | null | undefined): void {
  const first = wanted ?? focusableIn(container)[0];
  if (!first && !container.hasAttribute('tabindex')) container.tabIndex = -1;
  (first ?? container).focus();
}

/** Sends focus round at the ends; in between, the browser moves it. */
function cycle(event: KeyboardEvent, container: HTMLElement): void {
  const stops = focusableIn(container);
  const focused = focusedElement();
  const end = event.shiftKey ? stops[0] : stops.at(-1);
  if (end && focused !== end && container.contains(focused)) return;
  event.preventDefault();
  ((event.shiftKey ? stops.at(-1) : stops[0]) ?? container).focus();
}

function focusedElement(): HTMLElement | null {
  const { activeElement, body } = document;
  return activeElement instanceof HTMLElement && activeElement !== body ? activeElement : null;
}
