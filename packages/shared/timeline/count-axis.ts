/** An axis for counts: it begins at 0 and never divides a single one. */
export interface CountAxis {
  max: number;
  step: number;
  /** From 0 to the maximum. */
  ticks: number[];
}

export function countAxis(largest: number, intervals = 4): CountAxis {
  const top = Number.isFinite(largest) && largest > 0 ? largest : 0;
  const step = Math.max(1, niceStep(top / intervals));
  const max = Math.max(step, clean(Math.ceil(clean(top / step)) * step));
  const ticks = Array.from({ length: Math.round(max / step) + 1 }, (_, index) => clean(index * step));
  return { max, step, ticks };
}

/** The smallest 1, 2 or 5 times a power of ten that is at least so large. */
export function niceStep(rough: number): number {
  if (!Number.isFinite(rough) || rough <= 0) return 1;
  const base = 10 ** Math.floor(Math.log10(rough));
  const fraction = clean(rough / base);
  const multiplier = [1, 2, 5].find((each) => fraction <= each) ?? 10;
  return clean(multiplier * base);
}

/** The top of a scale that also suits rates: the value with all digits but the first rounded up. */
export function niceCeiling(largest: number): number {
  if (largest === 0) return 1;
  const base = 10 ** Math.floor(Math.log10(largest));
  return clean(Math.ceil(clean(largest / base)) * base);
}

/** Keeps what floating point adds (0.1 + 0.2 is a hair above 0.3) from reaching a tick. */
function clean(value: number): number {
  return Number(value.toPrecision(12));
}
