import { OFFLINE_ACTION_REASON } from '../../bridge/connection.ts';

/** The hidden text that says why actions are paused, for screen readers. */
export const REASON_ID = 'offline-action-reason';

const ACTION_SELECTOR = 'button, input:is([type="submit"], [type="button"]), [role="button"]';
/** What only changes what is shown works without the service too. */
const EXEMPT_SELECTOR =
  '[data-offline-ok] *, [data-offline-ok], [role="tab"], [role="tablist"] *, [aria-expanded]';

/** What a paused control says, and where it keeps what it said before */
const SAID = [
  { attribute: 'aria-disabled', before: 'data-offline-paused' },
  { attribute: 'aria-describedby', before: 'data-offline-described' },
  { attribute: 'data-tip', before: 'data-offline-title' },
];

/** Pauses the actions within an area, those that appear later too. Answers how to resume them. */
export function pauseActions(area: HTMLElement): () => void {
  const pauseAll = () => area.querySelectorAll(ACTION_SELECTOR).forEach(pause);
  const observer = new MutationObserver(pauseAll);
  observer.observe(area, { childList: true, subtree: true });
  pauseAll();
  return () => {
    observer.disconnect();
    area.querySelectorAll('[data-offline-paused]').forEach(resume);
  };
}

export function isPaused(target: EventTarget): boolean {
  return target instanceof Element && target.closest('[data-offline-paused]') !== null;
}

function pause(control: Element): void {
  if (control.matches('[data-offline-paused]') || exempt(control)) return;
  const described = control.getAttribute('aria-describedby');
  for (const { attribute, before } of SAID)
    control.setAttribute(before, control.getAttribute(attribute) ?? '');
  control.setAttribute('aria-disabled', 'true');
  control.setAttribute('aria-describedby', described ? `${described} ${REASON_ID}` : REASON_ID);
  control.setAttribute('data-tip', OFFLINE_ACTION_REASON);
}

function resume(control: Element): void {
  for (const { attribute, before } of SAID) {
    const value = control.getAttribute(before);
    if (value) control.setAttribute(attribute, value);
    else control.removeAttribute(attribute);
    control.removeAttribute(before);
  }
}

function exempt(control: Element): boolean {
  return control.matches(EXEMPT_SELECTOR);
}
