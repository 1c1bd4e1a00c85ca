export interface SampleSite {
  name: string;
  /** Null where days are missing from the total. */
  clicks: number | null;
  why?: string;
  days: number[];
}

const DAYS = 28;

/** The same figures at every start, so that pictures can be compared. */
function days(seed: number, count = DAYS): number[] {
  return Array.from({ length: count }, (_, day) => {
    const weekend = day % 7 > 4 ? 0.45 : 1;
    return weekend * (60 + 30 * Math.sin(seed + day * 1.7) ** 2);
  });
}

export const SAMPLE_SITES: SampleSite[] = [
  { name: 'Rosterwren', clicks: 5081, days: days(1) },
  { name: 'Tidewell Plumbing', clicks: 1778, days: days(2) },
  { name: 'Wattlebank Physiotherapy', clicks: 695, days: days(3) },
  {
    name: 'Upper Tarrabool Equine and Large Animal Veterinary Hospital',
    clicks: 491,
    days: days(4),
  },
  { name: 'Saltpan Lane Catering', clicks: 0, days: days(5) },
  { name: 'Marlow Street Dental', clicks: null, why: '9 days missing', days: days(6, 19) },
  { name: 'Quokka Sound Charters', clicks: null, why: 'Not enough daily GSC history yet', days: [] },
];

/** An agency with more clients than most. */
export const MANY_SITES: SampleSite[] = Array.from({ length: 3000 }, (_, index) => ({
  name: `Client ${index + 1}`,
  clicks: (index * 7919) % 5000,
  days: [],
}));
