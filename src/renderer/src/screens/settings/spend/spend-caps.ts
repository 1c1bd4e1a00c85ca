import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { parseDollars } from '../../../components/format/money.ts';

export type SpendCaps = AppSettings['spendCaps'];
export type CapTexts = Partial<Record<keyof SpendCaps, string>>;

export const CAP_LABELS: Readonly<Record<keyof SpendCaps, string>> = {
  runCapMicros: 'Per-Run Cap (US$)',
  dailyCapMicros: 'Daily limit for all sites (US$, a day in UTC)',
  monthlySiteCapMicros: 'Default Monthly Site Cap (US$)',
};
export const CAPS = Object.keys(CAP_LABELS) as (keyof SpendCaps)[];

/** US$0.001. The window never sets a cap to nothing. */
const LEAST_MICROS = 1_000;

export function capText(micros: number): string {
  return (micros / 1_000_000).toFixed(2);
}

/** What is to be saved: only caps that were changed, since their boxes hold no more than cents. */
export function changedCaps(caps: SpendCaps, texts: CapTexts): BridgeInput<'settings.update'> {
  const changed = CAPS.filter((cap) => (texts[cap] ?? capText(caps[cap])) !== capText(caps[cap]));
  return Object.fromEntries(changed.map((cap) => [cap, typedCap(cap, texts[cap]!)]));
}

function typedCap(cap: keyof SpendCaps, text: string): number {
  const [, minus, amount] = /^\s*(-?)(.*)$/s.exec(text)!;
  const micros = parseDollars(amount!);
  if (micros !== null) return Math.max(minus ? 0 : micros, LEAST_MICROS);
  const name = CAP_LABELS[cap].replace(/ \(.*/, '');
  const problem = text.trim() === '' ? 'is empty' : `can’t be “${text.trim()}”`;
  throw new Error(`${name} ${problem}. It takes an amount in US$ such as 2.00. Nothing was saved.`);
}
