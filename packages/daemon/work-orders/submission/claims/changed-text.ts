import type { GitPlace } from '../../../repositories/git-process.ts';
import { readBlob, readBlobs, sizesOf } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';
import { ClaimsThread } from './claims-thread.ts';
import { standingLines } from './standing-lines.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:css|s[ac]ss|less|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;

/** In bytes: how long a file may be that is compared, and all of them together. */
const LONGEST_FILES = [20_000_000, 100_000_000] as const;
/** In characters: how much of a file may be new, or gone, and of all of them together. */
const LONGEST_CHANGES = [1_000_000, 20_000_000] as const;

/** The lines that a change adds and takes away, file by file, also those of files that it deletes. */
export async function changedTexts(mirror: GitPlace, files: readonly ChangedFile[]): Promise<ChangedText[]> {
  const spoken = files
    .filter(({ path, mode, after }) => (after === null || mode.startsWith('100')) && !SILENT.test(path))
    // What is deleted comes last, so that it takes no room away from what stays.
    .sort((one, other) => Number(one.after === null) - Number(other.after === null));
  const sizes = await sizesOf(mirror, spoken.flatMap(objectsOf));
  const room = new Room(LONGEST_FILES);
  const isShort = ({ before, after }: ChangedFile) => room.takes(sizes.get(after ?? before ?? '') ?? 0);
  const { short = [], long = [] } = Object.groupBy(spoken, (file) => (isShort(file) ? 'short' : 'long'));
  const unread: ChangedFile[] = [];
  for (const file of long) {
    if (file.after === null) continue;
    if (TEXT.test(file.path) || !(await isBinary(readBlob(mirror, file.after)))) unread.push(file);
  }

  const changed: ChangedText[] = [];
  const [added, removed] = [new Room(LONGEST_CHANGES), new Room(LONGEST_CHANGES)];
  using thread = new ClaimsThread();
  for await (const { file, old, now } of textsOf(mirror, short, sizes)) {
    const text = await thread.run('changedText', old, now);
    const isRead = added.takes(text.added.length);
    if (!isRead) unread.push(file);
    changed.push({
      added: isRead ? text.added : '',
      removed: removed.takes(text.removed.length) ? text.removed : '',
    });
  }
  // A page that only moves says nothing new.
  const stood = new Set(spoken.filter(({ path }) => TEXT.test(path)).map(({ before }) => before));
  const doubted = unread.filter(({ after }) => !stood.has(after));
  return [...changed, ...doubted.map(({ path }) => ({ added: '', removed: '', unread: path }))];
}

function objectsOf({ before, after }: ChangedFile): string[] {
  return [before, after].filter((object) => object !== null);
}

/** What files said and say, each as it is asked for. Whatever is no text says nothing, nor does what was too long. */
async function* textsOf(
  mirror: GitPlace,
  files: readonly ChangedFile[],
  sizes: ReadonlyMap<string, number>,
): AsyncGenerator<{ file: ChangedFile; old: string; now: string }> {
  const isLong = (object: string) => sizes.get(object)! > LONGEST_FILES[0];
  const objects = files.flatMap(objectsOf).filter((object) => !isLong(object));
  await using contents = readBlobs(mirror, objects);
  const read = async (path: string, object: string | null) => {
    if (object === null || isLong(object)) return '';
    const content: Buffer = (await contents.next()).value;
    const isText = TEXT.test(path) || !(await isBinary([content]));
    return isText ? content.toString().replaceAll('\0', '') : '';
  };
  for (const file of files) {
    const old = await read(file.path, file.before);
    yield { file, old, now: await read(file.path, file.after) };
  }
}

/** Git, too, tells it by so many bytes. */
async function isBinary(pieces: Iterable<Buffer> | AsyncIterable<Buffer>): Promise<boolean> {
  let left = 8_000;
  for await (const piece of pieces) {
    if (piece.subarray(0, left).includes(0)) return true;
    left -= piece.length;
    if (left <= 0) break;
  }
  return false;
}

/** Keeps count, so that a change is read in some minutes and fits into the memory. */
class Room {
  readonly #most: number;
  #left: number;

  constructor([most, mostOfAll]: readonly [number, number]) {
    this.#most = most;
    this.#left = mostOfAll;
  }

  takes(length: number): boolean {
    if (length > Math.min(this.#most, this.#left)) return false;
    this.#left -= length;
    return true;
  }
}

/** Lines so near to a changed one can tell what it speaks of. */
const NEAR = 3;

export function changedText(before: string, after: string): ChangedText {
  const [old, now] = [linesOf(before), linesOf(after)];
  const standing = standingLines(old, now);
  return {
    added: withLabels(now, new Set(standing.map((pair) => pair.now))),
    removed: withLabels(old, new Set(standing.map((pair) => pair.old))),
  };
}

function linesOf(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');
}

/** The lines that don't stand, and of the others those that tell what these speak of. */
function withLabels(lines: readonly string[], standing: ReadonlySet<number>): string {
  const areChanged = lines.map((_, at) => !standing.has(at));
  return lines
    .flatMap((line, at) => {
      if (areChanged[at]) return line;
      return areChanged.slice(Math.max(at - NEAR, 0), at + NEAR + 1).includes(true) ? asLabel(line) : [];
    })
    .join('\n');
}

/** All but a size, as in "60 min massage". */
const NUMBER = /(?<!\d)(?!(?<![$\d.,] ?)\d{1,2} ?[a-z])\d+/g;
const TERM =
  /\b(?:lifetime|for life|years?|yrs?|months?|mths?|days?)\b|\b(?:no|free|zero)(?= call[ -]?outs?\b)/g;

/**
 * A line that stays, such as the name of a new price. Nothing in it is left that could be taken for a new claim, also not
 * with the line below: "$79" above "30 min visit" is no "$30".
 */
function asLabel(line: string): string {
  return line.toLowerCase().replaceAll(NUMBER, 'x').replaceAll(TERM, '');
}
