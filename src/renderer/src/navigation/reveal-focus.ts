import { useEffect } from 'react';
import './reveal-focus.css';

/** A wish to see one record. The number tells a repeated wish from the same one. */
export interface RevealRequest {
  focus: string | null;
  nonce: number;
}

const TIMEOUT_MS = 8000;
const HIT_MS = 4000;
/** After these it is no longer for the window to say what is in view. */
const OWN_MOVES = ['pointerdown', 'wheel', 'keydown'];

let keeping = new AbortController();

/** These name a whole panel, of which the beginning matters. */
const PANEL =
  /^(page-changes.*|opportunity-inbox|impact-simulator|weekly-report|competitor-history|citation-history|verification-trail|agency-branding)$/s;

/** Brings the record marked `data-focus` into view, once it is there. Answers how to stop waiting for it. */
export function revealFocus(focus: string, timeoutMs = TIMEOUT_MS): () => void {
  const observer = new MutationObserver(tryToReveal);
  const timer = setTimeout(stop, timeoutMs);
  function stop() {
    observer.disconnect();
    clearTimeout(timer);
  }
  function tryToReveal() {
    const record = document.querySelector<HTMLElement>(`[data-focus="${CSS.escape(focus)}"]`);
    if (!record) return;
    stop();
    reveal(record, PANEL.test(focus) ? 'start' : 'center');
  }
  observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['data-focus'] });
  tryToReveal();
  return stop;
}

export function useRevealFocus(request: RevealRequest | null): void {
  const { focus, nonce } = request ?? {};
  // The number counts too: the same record asked for again is shown again.
  useEffect(() => (focus ? revealFocus(focus) : undefined), [focus, nonce]);
}

function reveal(record: HTMLElement, block: ScrollLogicalPosition): void {
  for (let around = record.closest('details'); around; ) {
    around.open = true;
    around = around.parentElement?.closest('details') ?? null;
  }
  if (!record.hasAttribute('tabindex') && !record.matches('a, button, input, select, textarea'))
    record.tabIndex = -1;
  record.focus({ preventScroll: true });
  keepInView(record, block);
  record.dataset.focusHit = 'true';
  setTimeout(() => delete record.dataset.focusHit, HIT_MS);
}

/** What stands above it may still be loading, and would push it away. */
function keepInView(record: HTMLElement, block: ScrollLogicalPosition): void {
  keeping.abort();
  keeping = new AbortController();
  const { signal } = keeping;
  const stop = () => keeping.signal === signal && keeping.abort();
  // Centred, one that is taller than the window would hide its own beginning.
  const place = () =>
    record.scrollIntoView({ block: record.offsetHeight > window.innerHeight ? 'start' : block });
  const observer = new MutationObserver(place);
  observer.observe(document.body, { childList: true, subtree: true });
  signal.addEventListener('abort', () => observer.disconnect());
  for (const move of OWN_MOVES) window.addEventListener(move, stop, { capture: true, signal });
  setTimeout(stop, HIT_MS);
  place();
}
