/** Where a line is in the old text and in the new one. */
interface Pair {
  old: number;
  now: number;
}

/**
 * The lines that a change leaves standing, as a line diff finds them. Git would have to be started for each file, and
 * the diff of Node.js takes gigabytes for a long list in another order.
 */
export function standingLines(old: readonly string[], now: readonly string[]): Pair[] {
  const pairs = [...sameLines(old, now, { old: 0, now: 0 }, { old: old.length, now: now.length })].sort(
    (one, other) => one.old - other.old,
  );
  const inOld = new Set(pairs.map((pair) => pair.old));
  const inNow = new Set(pairs.map((pair) => pair.now));
  // A price by itself is that of the thing above it, which may have become another one. Where only the text between them
  // was rewritten, the name still stands above it.
  let above = '';
  return pairs.filter((pair) => {
    const line = old[pair.old]!;
    const isNamed = above !== '' && !isBarePrice(above);
    if (OPENS.test(line)) above = '';
    else if (/[\w$]/.test(line.replaceAll(TAG, ''))) above = line;
    return !isBarePrice(line) || isNamed || inOld.has(pair.old - 1) || inNow.has(pair.now - 1);
  });
}

const TAG = /<[^<>]*>/g;
/** "services: [", "[[services]]" and "<Service" are no names of the first price in them. */
const OPENS = /[[{(:]$|^\[.*\]$|^<[\w.:-]+$/;

function isBarePrice(line: string): boolean {
  return (
    /\$|price/i.test(line) && !/[a-z]/i.test(line.replaceAll(TAG, '').replaceAll(/\b(?:from|price)\b/gi, ''))
  );
}

/** Names find their places before the prices between them, so that two prices which are swapped don't stand. */
const FIRST_TO_STAND = [(line: string) => !isBarePrice(line), () => true];

/** Between two places: first the lines that are there only once and keep their order, then their neighbours. */
function* sameLines(
  old: readonly string[],
  now: readonly string[],
  from: Pair,
  to: Pair,
  [isFirst, ...further] = FIRST_TO_STAND,
): Generator<Pair> {
  // So it is between most pairs of a long text.
  if (from.old === to.old || from.now === to.now) return;
  if (!isFirst) {
    yield* neighbours(old, now, from, to);
    return;
  }
  const inOld = singles(old, from.old, to.old);
  const shared = [...singles(now, from.now, to.now)].flatMap(([line, at]) => {
    const before = inOld.get(line);
    return before !== undefined && isFirst(line) ? { old: before, now: at } : [];
  });
  let start = from;
  for (const pair of longestInOrder(shared)) {
    yield* sameLines(old, now, start, pair, further);
    yield pair;
    start = { old: pair.old + 1, now: pair.now + 1 };
  }
  yield* sameLines(old, now, start, to, further);
}

/** The lines that are the same from the beginning on, and those up to the end. */
function* neighbours(old: readonly string[], now: readonly string[], from: Pair, to: Pair): Generator<Pair> {
  const least = Math.min(to.old - from.old, to.now - from.now);
  let first = 0;
  for (; first < least && old[from.old + first] === now[from.now + first]; first += 1)
    yield { old: from.old + first, now: from.now + first };
  for (let last = 1; last <= least - first && old[to.old - last] === now[to.now - last]; last += 1)
    yield { old: to.old - last, now: to.now - last };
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
