import { type RefObject, useEffect } from 'react';
import { isDialogOpen } from './is-dialog-open.ts';
import { focusableIn } from './use-focus-trap.ts';

/** The control that was given the keyboard for want of a better place, until somebody uses it. */
let stopgap: HTMLElement | null = null;

/** Whether the keyboard is nowhere in particular, so that whoever knows its place can still put it there. */
export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return activeElement === body || activeElement === stopgap;
}

export function isStopgap(target: Element): boolean {
  return target === stopgap;
}

/** Where something was taken out of the page */
interface Gap {
  around: HTMLElement;
  /** What now stands there; null at the end */
  after: Node | null;
  /** One of several of its kind: the next takes its place. Anything else was mostly opened by what stands before it. */
  isEntry: boolean;
}

/**
 * Keeps the keyboard close by when the control that has it goes away, anywhere in an area: a panel that is cancelled, an
 * entry that is dismissed. The browser would begin anew at the top of the window. `useKeptFocus` knows better places.
 */
export function useFocusNearby(area: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const { current } = area;
    if (!current) return;
    let last: Element | null = null;
    let gap: Gap | null = null;

    const settle = () => {
      stopgap = null;
    };
    function onFocusIn({ target }: FocusEvent) {
      if (target !== stopgap) settle();
      if (inDialog(target)) return;
      last = current!.contains(target as Node) ? (target as Element) : null;
      gap = null;
    }
    function onFocusOut({ target, relatedTarget }: FocusEvent) {
      if (target !== last || relatedTarget !== null || !document.hasFocus()) return;
      // A control that is being taken out is still there now. One that stays was hidden, or left by a press beside it.
      setTimeout(() => {
        if (target !== last || !last?.isConnected) return;
        gap = last.checkVisibility() ? null : gapAtHidden(last);
        last = null;
        fillSoon();
      });
    }
    const fillSoon = () => gap && requestAnimationFrame(() => setTimeout(fill));
    const observer = new MutationObserver((changes) => {
      if (last && !last.isConnected) {
        gap = gapOf(last, changes) ?? gap;
        last = null;
      }
      fillSoon();
    });
    function fill() {
      if (!gap || isDialogOpen()) return;
      if (document.activeElement === document.body) {
        stopgap = nearest(gap, current!) ?? null;
        stopgap?.focus({ preventScroll: true });
      }
      gap = null;
    }
    document.addEventListener('keydown', settle, true);
    document.addEventListener('focusin', onFocusIn);
    document.addEventListener('focusout', onFocusOut);
    observer.observe(document.body, { childList: true, subtree: true });
    return () => {
      document.removeEventListener('keydown', settle, true);
      document.removeEventListener('focusin', onFocusIn);
      document.removeEventListener('focusout', onFocusOut);
      observer.disconnect();
    };
  }, [area]);
}

function inDialog(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[role="dialog"], [role="alertdialog"]') !== null;
}

function gapOf(gone: Element, changes: MutationRecord[]): Gap | null {
  for (const { target, removedNodes, nextSibling } of changes) {
    const part = [...removedNodes].find((node) => node.contains(gone));
    if (part && target instanceof HTMLElement) {
      const isEntry = part instanceof Element && part.matches('li, tr, article');
      return { around: target, after: nextSibling, isEntry };
    }
  }
  return null;
}

function gapAtHidden(control: Element): Gap | null {
  let part = control;
  while (part.parentElement && !part.parentElement.checkVisibility()) part = part.parentElement;
  const around = part.parentElement;
  return around && { around, after: part.nextSibling, isEntry: false };
}

function nearest({ around, after, isEntry }: Gap, area: HTMLElement): HTMLElement | undefined {
  const stops = focusableIn(area);
  const precedes = (stop: HTMLElement, node: Node) =>
    Boolean(node.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING);
  const isBefore = (stop: HTMLElement) =>
    after?.isConnected ? precedes(stop, after) : around.contains(stop) || precedes(stop, around);
  const next = stops.find((stop) => !isBefore(stop) && around.contains(stop));
  return (isEntry && next) || stops.findLast(isBefore) || stops[0];
}
