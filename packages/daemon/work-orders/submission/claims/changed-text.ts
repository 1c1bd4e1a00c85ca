import type { GitPlace } from '../../../repositories/git-process.ts';
import { readBlobs, sizesOf } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:test|spec|stories)\.[cm]?[jt]sx?$|\.(?:css|s[ac]ss|less|[a-z]*sh|awk|bat|ps1|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;

/** In bytes. */
const LONGEST_FILE = 20_000_000;
/** In bytes: longer files, as they were and as they are now, are only read around what changes. */
const LONGEST_WHOLE = 2_000_000;
/** In characters: how much may be new in a file, or gone, and how much of all files fits into the memory. */
const LONGEST_CHANGE = 1_000_000;
const LONGEST_CHANGES = 20_000_000;
/** In lines, to either side of what changes. */
const NEAR = 30;
/** In characters. What is longer, such as a picture, names nothing. */
const LONGEST_STANDING = 10_000;

/** What a change does to each file, also to those that it deletes. */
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
  const areShort = objects.reduce((sum, object) => sum + sizes.get(object)!, 0) <= LONGEST_WHOLE;
  let left = LONGEST_CHANGES;
  const kept = (part: string | null) => {
    if (part === null || part.length > left) return null;
    left -= part.length;
    return part;
  };
  const changed: ChangedText[] = [];
  for (const { path, before, after } of spoken) {
    const [old, now] = [await textOf(path, before), await textOf(path, after)];
    const text = areShort ? changedText(old, now) : changedParts(old, now);
    const [added, removed] = [kept(text.added), kept(text.removed)];
    const isUnread =
      added === null ||
      (after !== null && isLong(after) && (TEXT.test(path) || !isBinary(await beginningOf(mirror, after))));
    changed.push({
      added: added ?? '',
      removed: removed ?? '',
      ...(isUnread && !stood.has(after) && { unread: path }),
    });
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

/** Each file as it was and as it is now. */
export function changedText(before: string, after: string): ChangedText {
  return { added: after, removed: before };
}

/** The same, but without what stands far from all changes. Null is more than can be checked. */
function changedParts(before: string, after: string): Record<'added' | 'removed', string | null> {
  const [old, now] = [linesOf(before), linesOf(after)];
  const near = new Set<string>();
  const changeOf = (lines: readonly string[], others: readonly string[]) => {
    const left = new Map<string, number>();
    for (const line of others) left.set(line, (left.get(line) ?? 0) + 1);
    let length = 0;
    for (const [at, line] of lines.entries()) {
      const count = left.get(line) ?? 0;
      left.set(line, count - 1);
      if (count > 0) continue;
      length += line.length + 1;
      if (length > LONGEST_CHANGE) return null;
      near.add(line);
      for (const each of lines.slice(Math.max(at - NEAR, 0), at + NEAR + 1))
        if (each.length <= LONGEST_STANDING) near.add(each);
    }
    return lines;
  };
  const [added, removed] = [changeOf(now, old), changeOf(old, now)];
  // A line that is read on one side has to be on the other too, or it would seem to be new.
  const partOf = (lines: readonly string[] | null) =>
    lines?.filter((line) => near.has(line)).join('\n') ?? null;
  return { added: partOf(added), removed: partOf(removed) };
}

/** Blanks at the end, and thousands of them before, say nothing. */
function linesOf(text: string): string[] {
  return text.split('\n').map((line) => (line.length > LONGEST_STANDING ? line.trim() : line.trimEnd()));
}
