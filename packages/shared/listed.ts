import { LOCALE } from './plain-date.ts';

const LIST = new Intl.ListFormat(LOCALE);

/** "Balga, Morley and Perth" */
export function listed(texts: readonly string[]): string {
  return LIST.format(texts);
}
