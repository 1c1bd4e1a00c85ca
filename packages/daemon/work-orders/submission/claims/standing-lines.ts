/** Where a line is in the old text and in the new one. */
export interface Pair {
  old: number;
  now: number;
}

/**
 * The lines that a change leaves standing, as a line diff finds them. Git would have to be started for each file, and
 * the diff of Node.js takes gigabytes for a long list in another order.
 */
export function standingLines(old: readonly string[], now: readonly string[]): Pair[] {
  return [...sameLines(old, now, { old: 0, now: 0 }, { old: old.length, now: now.length })];
}

/** What is there twice in a file can be there once between two lines that stand. */
const MOST_ROUNDS = 4;

/** Between two places: first the lines that are there only once and keep their order, then their neighbours. */
function* sameLines(
  old: readonly string[],
  now: readonly string[],
  from: Pair,
  to: Pair,
  rounds = MOST_ROUNDS,
): Generator<Pair> {
  // So it is between most pairs of a long text.
  if (from.old === to.old || from.now === to.now) return;
  if (rounds === 0) {
    yield* neighbours(old, now, from, to);
    return;
  }
  const inOld = singles(old, from.old, to.old);
  const shared = [...singles(now, from.now, to.now)].flatMap(([line, at]) => {
    const before = inOld.get(line);
    return before !== undefined ? { old: before, now: at } : [];
  });
  let start = from;
  for (const pair of longestInOrder(shared)) {
    yield* sameLines(old, now, start, pair, rounds - 1);
    yield pair;
    start = { old: pair.old + 1, now: pair.now + 1 };
  }
  yield* sameLines(old, now, start, to, rounds - 1);
}

/** The lines that are the same from the beginning on, and those up to the end. */
function* neighbours(old: readonly string[], now: readonly string[], from: Pair, to: Pair): Generator<Pair> {
  const least = Math.min(to.old - from.old, to.now - from.now);
  let first = 0;
  for (; first < least && old[from.old + first] === now[from.now + first]; first += 1)
    yield { old: from.old + first, now: from.now + first };
  let last = 0;
  while (last < least - first && old[to.old - last - 1] === now[to.now - last - 1]) last += 1;
  for (; last > 0; last -= 1) yield { old: to.old - last, now: to.now - last };
}

/** Where the lines are that are there only once. */
function singles(lines: readonly string[], from: number, to: number): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  for (let at = from; at < to; at += 1) {
    const line = lines[at]!;
    if (places.has(line)) repeated.add(line);
    places.set(line, at);
  }
  for (const line of repeated) places.delete(line);
  return places;
}

interface Row {
  last: Pair;
  before: Row | undefined;
}

/** The most pairs whose places grow in both texts, where they come as they are in the new one. */
function longestInOrder(pairs: readonly Pair[]): Pair[] {
  /** For each length the row that ends earliest in the old text. */
  const rows: Row[] = [];
  for (const last of pairs) {
    let [low, high] = [0, rows.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (rows[middle]!.last.old < last.old) low = middle + 1;
      else high = middle;
    }
    rows[low] = { last, before: rows[low - 1] };
  }
  const longest: Pair[] = [];
  for (let row = rows.at(-1); row; row = row.before) longest.push(row.last);
  return longest.reverse();
}
