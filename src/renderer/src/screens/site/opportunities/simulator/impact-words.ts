import { LOCALE } from '#shared/plain-date.ts';
import type { ImpactTarget } from '#shared/search/impact-model.ts';
import { formatInt } from '../../../../components/format/figures.ts';

const oneDecimal = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 1 });
const fourDecimals = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 4 });
const twoDecimals = new Intl.NumberFormat(LOCALE, { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** Modelled clicks. Near a whole number they have more decimals, so that they don't pass for observed ones. */
export function impactClicks(value: number): string {
  if (value > 0 && value < 0.0001) return '<0.0001';
  const isNearWhole = Math.abs(value - Math.round(value)) < 0.1;
  return (isNearWhole ? fourDecimals : oneDecimal).format(value);
}

export function impactChange(value: number): string {
  if (value === 0) return '0';
  return `${value > 0 ? '+' : '−'}${impactClicks(Math.abs(value))}`;
}

/** A click-through rate, given as a fraction */
export function impactRate(ctr: number): string {
  if (ctr > 0 && ctr < 0.000001) return '<0.0001%';
  const isSmall = ctr > 0 && ctr < 0.0001;
  return `${(isSmall ? fourDecimals : twoDecimals).format(ctr * 100)}%`;
}

/** Where a target's rate comes from */
export function impactSource({ sample }: ImpactTarget): string {
  return sample === null ? 'Drumel’s assumed rate' : `site rate from ${formatInt(sample)} impressions`;
}
