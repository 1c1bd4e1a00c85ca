import { type RefObject, useEffect } from 'react';
import { focusableIn } from './use-focus-trap.ts';

/** Where something was taken out of the page */
interface Gap {
  around: HTMLElement;
  before: Node | null;
  after: Node | null;
  /** One of several of its kind: the next takes its place. Anything else was mostly opened by what stands before it. */
  isEntry: boolean;
}

/**
 * Keeps the keyboard close by when the control that has it goes away, anywhere in an area: a panel that is cancelled, an
 * entry that is dismissed. The browser would begin anew at the top of the window. Whoever knows a better place goes first.
 */
export function useFocusNearby(area: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const { current } = area;
    if (!current) return;
    let last: Element | null = null;
    let gap: Gap | null = null;

    function onFocusIn({ target }: FocusEvent) {
      if (inDialog(target)) return;
      last = current!.contains(target as Node) ? (target as Element) : null;
      gap = null;
    }
    // Somebody pressed beside everything. The browser doesn't tell of a control that is taken out.
    function onFocusOut({ target, relatedTarget }: FocusEvent) {
      if (target === last && last?.isConnected && relatedTarget === null && document.hasFocus()) last = null;
    }
    const observer = new MutationObserver((changes) => {
      if (last && !last.isConnected) {
        gap = gapOf(last, changes) ?? gap;
        last = null;
      }
      if (gap) requestAnimationFrame(() => setTimeout(fill));
    });
    function fill() {
      if (!gap || document.querySelector('dialog[open]')) return;
      if (document.activeElement === document.body) nearest(gap, current!)?.focus({ preventScroll: true });
      gap = null;
    }
    document.addEventListener('focusin', onFocusIn);
    document.addEventListener('focusout', onFocusOut);
    observer.observe(document.body, { childList: true, subtree: true });
    return () => {
      document.removeEventListener('focusin', onFocusIn);
      document.removeEventListener('focusout', onFocusOut);
      observer.disconnect();
    };
  }, [area]);
}

function inDialog(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('dialog, [role="dialog"]') !== null;
}

function gapOf(gone: Element, changes: MutationRecord[]): Gap | null {
  for (const { target, removedNodes, previousSibling, nextSibling } of changes) {
    const part = [...removedNodes].find((node) => node.contains(gone));
    if (part && target instanceof HTMLElement) {
      const isEntry = part instanceof Element && part.matches('li, tr, article');
      return { around: target, before: previousSibling, after: nextSibling, isEntry };
    }
  }
  return null;
}

function nearest({ around, before, after, isEntry }: Gap, area: HTMLElement): HTMLElement | undefined {
  const previous = stopsIn(before).at(-1);
  const next = stopsIn(after)[0];
  const beside = isEntry ? (next ?? previous) : (previous ?? next);
  if (beside) return beside;
  for (let place: HTMLElement | null = around; place && area.contains(place); place = place.parentElement) {
    const [first] = place.isConnected ? focusableIn(place) : [];
    if (first) return first;
  }
  return focusableIn(area)[0];
}

function stopsIn(node: Node | null): HTMLElement[] {
  if (!(node instanceof HTMLElement) || !node.isConnected) return [];
  const isStop = node.matches('button:enabled, a[href], input:enabled, select:enabled, textarea:enabled');
  return isStop ? [node] : focusableIn(node);
}
