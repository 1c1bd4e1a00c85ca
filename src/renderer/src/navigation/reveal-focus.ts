import { useEffect } from 'react';
import './reveal-focus.css';

/** A wish to see one record. The number tells a repeated wish from the same one. */
export interface RevealRequest {
  focus: string | null;
  nonce: number;
}

const TIMEOUT_MS = 8000;
const HIT_MS = 4000;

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
  // By its number too: the same record asked for again is shown again.
  useEffect(() => (focus ? revealFocus(focus) : undefined), [focus, nonce]);
}

function reveal(record: HTMLElement, block: ScrollLogicalPosition): void {
  for (let around = record.closest('details'); around; ) {
    around.open = true;
    around = around.parentElement?.closest('details') ?? null;
  }
  if (!record.hasAttribute('tabindex') && !record.matches('a, button, input, select, textarea'))
    record.tabIndex = -1;
  record.scrollIntoView({ block });
  record.focus({ preventScroll: true });
  record.dataset.focusHit = 'true';
  setTimeout(() => delete record.dataset.focusHit, HIT_MS);
}
