import { OFFLINE_ACTION_REASON } from '../../bridge/connection.ts';

/** The hidden text that says why actions are paused, for screen readers. */
export const REASON_ID = 'offline-action-reason';

const ACTION_SELECTOR = 'button, input:is([type="submit"], [type="button"]), [role="button"]';
/** What only changes what is shown works without the service too. */
const EXEMPT_SELECTOR =
  '[data-offline-ok] *, [data-offline-ok], [role="tab"], [role="tablist"] *, [aria-expanded]';

/** What a paused control says in place of its own words, and where it keeps those meanwhile */
const SAID = [
  { attribute: 'aria-disabled', before: 'data-offline-paused', paused: () => 'true' },
  {
    attribute: 'aria-describedby',
    before: 'data-offline-described',
    paused: (own: string) => `${own} ${REASON_ID}`.trim(),
  },
  { attribute: 'data-tip', before: 'data-offline-title', paused: () => OFFLINE_ACTION_REASON },
];

/** Pauses the actions within an area, those that appear later too. Answers how to resume them. */
export function pauseActions(area: HTMLElement): () => void {
  const observer = new MutationObserver((changes) => {
    keepChanges(changes);
    pauseAll();
  });
  function pauseAll() {
    area.querySelectorAll(ACTION_SELECTOR).forEach(pause);
    // What was changed here is no news.
    observer.takeRecords();
  }
  const attributeFilter = SAID.map(({ attribute }) => attribute);
  observer.observe(area, { childList: true, subtree: true, attributeFilter });
  pauseAll();
  return () => {
    keepChanges(observer.takeRecords());
    observer.disconnect();
    area.querySelectorAll('[data-offline-paused]').forEach(resume);
  };
}

export function isPaused(target: EventTarget): boolean {
  return target instanceof Element && target.closest('[data-offline-paused]') !== null;
}

/** An action that the service left under way ends while it is paused: its control is then drawn as ready again. */
function keepChanges(changes: MutationRecord[]): void {
  for (const said of SAID) {
    const changed = changes.filter(({ attributeName }) => attributeName === said.attribute);
    for (const control of new Set(changed.map(({ target }) => target as Element)))
      if (control.matches('[data-offline-paused]')) replaceWords(control, said);
  }
}

function pause(control: Element): void {
  if (control.matches('[data-offline-paused]') || exempt(control)) return;
  for (const said of SAID) replaceWords(control, said);
}

function replaceWords(control: Element, { attribute, before, paused }: (typeof SAID)[number]): void {
  const own = control.getAttribute(attribute) ?? '';
  control.setAttribute(before, own);
  control.setAttribute(attribute, paused(own));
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
