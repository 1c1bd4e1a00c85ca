import type { InvestigationDto } from '#bridge/calls/site-reports-calls.ts';

interface ReleaseName {
  /** The day, by its place in the row */
  place: number;
  name: string;
  /** What the name may take up, as a share of the row; 0 where it would lie over others. */
  room: number;
  side: 'before' | 'after';
}

/** Less is too narrow to read anything. */
const LEAST_ROOM = 0.14;

/** Names the days with releases on the drawing itself, as far as there is room beside each. */
export function releaseNames(
  daily: InvestigationDto['daily'],
  releases: InvestigationDto['releases'],
): ReleaseName[] {
  const pins = daily.flatMap(({ date }, place) => {
    const titles = releases.filter((release) => release.date === date).map(({ title }) => title);
    return titles.length > 0 ? [{ place, name: titles.join(' · ') }] : [];
  });
  /** Up to where names stand already */
  let taken = 0;
  return pins.map(({ place, name }, index) => {
    const after = ((pins[index + 1]?.place ?? daily.length) - place) / daily.length;
    const before = place / daily.length - taken;
    const side = after < LEAST_ROOM && before >= LEAST_ROOM ? 'before' : 'after';
    const room = side === 'after' ? after : before;
    taken = (place + (side === 'after' ? after * daily.length : 0)) / daily.length;
    return { place, name, side, room: room >= LEAST_ROOM ? room : 0 };
  });
}
