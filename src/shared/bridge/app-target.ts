const MAX_LENGTH = 2048;
const APP_TARGET_RE = /^#\/[A-Za-z0-9_\-/.?=&%:~]*$/;

/** Whether a text from outside the window can only name a place inside it: no scheme, host, blank or quote fits. */
export function isAppTarget(target: unknown): target is string {
  return typeof target === 'string' && target.length <= MAX_LENGTH && APP_TARGET_RE.test(target);
}
