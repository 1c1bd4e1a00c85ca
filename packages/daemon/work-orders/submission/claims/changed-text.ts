import type { GitPlace } from '../../../repositories/git-process.ts';
import { readBlobs } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:test|spec|stories)\.[cm]?[jt]sx?$|\.(?:css|s[ac]ss|less|[a-z]*sh|awk|bat|ps1|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;

/**
 * In characters. Once the files together have more, they are only read around what changes. If that alone has as much in one
 * file, it isn't read, as nobody writes so much by hand.
 */
const LONGEST = 2_000_000;
/** In characters: what fits into the memory, of one file as of all together. */
const MOST_READ = 20_000_000;
/** Git, too, tells by so many bytes whether a file is text. */
const TELLING_BYTES = 8_000;
/** In lines, to either side of what changes. */
const NEAR = 30;
/** In characters. What is longer, such as a picture, names nothing. */
const LONGEST_NAMING = 10_000;

/** What a change does to each file, also to those that it deletes. */
export async function changedTexts(mirror: GitPlace, files: readonly ChangedFile[]): Promise<ChangedText[]> {
  const spoken = files
    .filter(({ path, mode, after }) => (after === null || mode.startsWith('100')) && !SILENT.test(path))
    // What is deleted comes last, so that it takes no room away from what stays.
    .sort((one, other) => Number(one.after === null) - Number(other.after === null));
  const objects = spoken.flatMap(({ before, after }) => [before, after]).filter((object) => object !== null);
  await using contents = readBlobs(
    mirror,
    objects.map((object) => ({ object })),
  );
  /** Null is too long to be read. */
  const nextText = async (path: string, object: string | null) => {
    if (object === null) return '';
    const { size, content } = (await contents.next()).value!;
    const isLong = size > MOST_READ;
    const bytes = isLong ? (await content.next()).value! : Buffer.concat(await Array.fromAsync(content));
    if (!TEXT.test(path) && bytes.subarray(0, TELLING_BYTES).includes(0)) return '';
    return isLong ? null : bytes.toString().replaceAll('\0', '');
  };
  // A page that only moves says nothing new, unless it was no text before.
  const stood = new Set(spoken.filter(({ path }) => TEXT.test(path)).map(({ before }) => before));
  let room = MOST_READ;
  const fits = ({ length }: string) => {
    if (length >= LONGEST || length > room) return false;
    room -= length;
    return true;
  };
  let length = 0;
  const changed: ChangedText[] = [];
  for (const { path, before, after } of spoken) {
    const [old, now] = [await nextText(path, before), await nextText(path, after)];
    const text = changedText(old ?? '', now ?? '');
    length += text.removed.length + text.added.length;
    const { added, removed } = length <= LONGEST ? text : nearChanges(text);
    const isRead = now !== null && fits(added);
    changed.push({
      added: isRead ? added : '',
      removed: fits(removed) ? removed : '',
      ...(!isRead && !stood.has(after) && { unread: path }),
    });
  }
  return changed;
}

/** Each file as it was and as it is now. */
export function changedText(before: string, after: string): ChangedText {
  return { added: after, removed: before };
}

/** The same, but without what stands far from all changes. */
export function nearChanges({ added, removed }: ChangedText): ChangedText {
  const [now, old] = [linesOf(added), linesOf(removed)];
  // A line that is read on one side has to be on the other too, or it would seem to be new.
  const near = linesNear(now, old).union(linesNear(old, now));
  const partOf = (lines: readonly string[]) => lines.filter((line) => near.has(line)).join('\n');
  return { added: partOf(now), removed: partOf(old) };
}

/** Thousands of blanks say nothing. */
function linesOf(text: string): string[] {
  return text.split('\n').map((line) => line.trim());
}

/** The lines that the others lack, with those that stand near them. */
function linesNear(lines: readonly string[], others: readonly string[]): Set<string> {
  const left = new Map<string, number>();
  for (const line of others) left.set(line, (left.get(line) ?? 0) + 1);
  const near = new Set<string>();
  let end = 0;
  for (const [at, line] of lines.entries()) {
    const count = left.get(line) ?? 0;
    left.set(line, count - 1);
    if (count > 0) continue;
    near.add(line);
    for (const each of lines.slice(Math.max(at - NEAR, end), at + NEAR + 1))
      if (each.length <= LONGEST_NAMING) near.add(each);
    end = at + NEAR + 1;
  }
  return near;
}
