import type { SiteCode } from '../../../repositories/site-code.ts';
import { beginningOfBlob, readBlobs, sizesOf } from '../../repository/read-blobs.ts';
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
/** Git, too, tells by so many bytes whether a file is a text. */
const BEGINNING = 8_000;

/** How long files may be in bytes, and what is changed in them in characters: each by itself, and all together. */
const LONGEST_FILES = [20_000_000, 100_000_000] as const;
const LONGEST_CHANGES = [1_000_000, 20_000_000] as const;

/** The lines that a change adds and takes away, file by file, also those of files that it deletes. */
export async function changedTexts(code: SiteCode, files: readonly ChangedFile[]): Promise<ChangedText[]> {
  const spoken = files.filter(
    ({ path, mode, after }) => (after === null || mode.startsWith('100')) && !SILENT.test(path),
  );
  const stood = new Set(spoken.filter(({ path }) => TEXT.test(path)).map(({ before }) => before));
  const [added, removed] = [new Room(LONGEST_CHANGES), new Room(LONGEST_CHANGES)];
  const changed: ChangedText[] = [];
  using thread = new ClaimsThread();
  for await (const { file, old, now } of textsOf(code, spoken)) {
    const text = now === null ? null : await thread.run('changedText', old, now);
    const isRead = text !== null && added.takes(text.added);
    changed.push({
      added: isRead ? text.added : '',
      removed: text !== null && removed.takes(text.removed) ? text.removed : '',
      // A page that only moves says nothing new.
      ...(!isRead && !stood.has(file.after) && { unread: file.path }),
    });
  }
  return changed;
}

interface FileTexts {
  file: ChangedFile;
  old: string;
  /** Null where it is too long to be read. */
  now: string | null;
}

/** What files said and say, each as it is asked for. Whatever is no text says nothing. */
async function* textsOf(code: SiteCode, files: readonly ChangedFile[]): AsyncGenerator<FileTexts> {
  const objects = files.flatMap(({ before, after }) => [before, after]).filter((object) => object !== null);
  const sizes = await sizesOf(code, objects);
  const room = new Room(LONGEST_FILES);
  const areShort = objects.map((object) => room.takes({ length: sizes.get(object)! }));
  const isShort = areShort.values();
  await using contents = readBlobs(
    code,
    objects.filter((_, at) => areShort[at]),
  );
  const read = async (path: string, object: string | null) => {
    if (object === null) return '';
    const content: Buffer | null = isShort.next().value ? (await contents.next()).value : null;
    const beginning = content ?? (await beginningOfBlob(code, object, BEGINNING));
    if (!TEXT.test(path) && beginning.subarray(0, BEGINNING).includes(0)) return '';
    return content?.toString().replaceAll('\0', '') ?? null;
  };
  for (const file of files) {
    const old = await read(file.path, file.before);
    yield { file, old: old ?? '', now: await read(file.path, file.after) };
  }
}

/** Keeps count, so that a change is read in some minutes and fits into the memory. */
class Room {
  readonly #most: number;
  #left: number;

  constructor([most, mostOfAll]: readonly [number, number]) {
    this.#most = most;
    this.#left = mostOfAll;
  }

  takes({ length }: { length: number }): boolean {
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
