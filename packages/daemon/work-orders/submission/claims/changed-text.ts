import type { GitPlace } from '../../../repositories/git-process.ts';
import { readBlobs, sizesOf } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';
import { standingLines } from './standing-lines.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:css|s[ac]ss|less|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;

/** In bytes. */
const LONGEST_FILE = 20_000_000;
/** In characters: how much may be new in a file, or gone, and in all together, which have to fit into the memory. */
const LONGEST_CHANGE = 1_000_000;
const LONGEST_CHANGES = 20_000_000;

/** The lines that a change adds and takes away, file by file, also those of files that it deletes. */
export async function changedTexts(mirror: GitPlace, files: readonly ChangedFile[]): Promise<ChangedText[]> {
  const spoken = files
    .filter(({ path, mode, after }) => (after === null || mode.startsWith('100')) && !SILENT.test(path))
    // What is deleted comes last, so that it takes no room away from what stays.
    .sort((one, other) => Number(one.after === null) - Number(other.after === null));
  const objects = spoken.flatMap(({ before, after }) => [before, after]).filter((object) => object !== null);
  const sizes = await sizesOf(mirror, objects);
  const isLong = (object: string) => sizes.get(object)! > LONGEST_FILE;
  await using contents = readBlobs(
    mirror,
    objects.filter((object) => !isLong(object)).map((object) => ({ object })),
  );
  const textOf = async (path: string, object: string | null) => {
    if (object === null || isLong(object)) return '';
    const content = Buffer.concat(await Array.fromAsync((await contents.next()).value!.content));
    return TEXT.test(path) || !isBinary(content) ? content.toString().replaceAll('\0', '') : '';
  };
  // A page that only moves says nothing new.
  const stood = new Set(spoken.filter(({ path }) => TEXT.test(path)).map(({ before }) => before));
  let left = LONGEST_CHANGES;
  const kept = (text: string) => {
    if (text.length > Math.min(LONGEST_CHANGE, left)) return '';
    left -= text.length;
    return text;
  };
  const changed: ChangedText[] = [];
  for (const { path, before, after } of spoken) {
    const old = await textOf(path, before);
    const text = changedText(old, await textOf(path, after));
    const [added, removed] = [kept(text.added), kept(text.removed)];
    const isUnread =
      added !== text.added ||
      (after !== null && isLong(after) && (TEXT.test(path) || !isBinary(await beginningOf(mirror, after))));
    changed.push({ added, removed, ...(isUnread && !stood.has(after) && { unread: path }) });
  }
  return changed;
}

/** Git, too, tells it by so many bytes. */
const TELLING_BYTES = 8_000;

function isBinary(content: Buffer): boolean {
  return content.subarray(0, TELLING_BYTES).includes(0);
}

async function beginningOf(mirror: GitPlace, object: string): Promise<Buffer> {
  let beginning = Buffer.alloc(0);
  for await (const { content } of readBlobs(mirror, [{ object }])) {
    for await (const piece of content) {
      beginning = Buffer.concat([beginning, piece]);
      if (beginning.length >= TELLING_BYTES) return beginning;
    }
  }
  return beginning;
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

/** Either a size, which belongs to a name as in "60 min massage", "6.6kW", "250L" and "A4", or another number. */
const NUMBER =
  /(?<!(?:\$|price["']?:)[ "']{0,9})(\d\d?(?:[.-]\d\d?)? ?[a-z]|\d{3,4}[a-z]|(?<=[a-z])\d\d?(?!\d))|\d+(?:[ ,.]\d+)*/g;
const TERM =
  /\$|(?<![a-z])(?:lifetime|for life|years?|yrs?|months?|mths?|days?)\b|\b(?:no|free|zero)(?= call[ -]?outs?\b)/g;

/**
 * A line that stays, such as the name of a new price. Nothing in it is left that could be taken for a new claim, also not
 * with the line below: "$79" above "30 min visit" is no "$30".
 */
function asLabel(line: string): string {
  return line
    .toLowerCase()
    .replaceAll(NUMBER, (_, size = 'x') => size)
    .replaceAll(TERM, ' ');
}
