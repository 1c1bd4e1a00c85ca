import { readBlobs } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:css|s[ac]ss|less|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;
const LARGEST = 20_000_000;

/** The lines that a change adds and takes away, file by file. */
export async function changedTexts(
  repository: string,
  files: readonly ChangedFile[],
): Promise<ChangedText[]> {
  const spoken = files.filter(
    ({ path, mode, after }) => after && mode.startsWith('100') && !SILENT.test(path),
  );
  const texts = new Map<string, string>();
  const named = new Set(
    spoken.filter(({ path }) => TEXT.test(path)).flatMap(({ before, after }) => [before, after]),
  );
  const objects = [...new Set(spoken.flatMap(({ before, after }) => [before, after]))].filter(
    (object) => object !== null,
  );
  let at = 0;
  for await (const content of readBlobs(repository, objects)) {
    const object = objects[at]!;
    const isText =
      content.length <= LARGEST && (named.has(object) || !content.subarray(0, 8_000).includes(0));
    texts.set(object, isText ? content.toString().replaceAll('\0', '') : '');
    at += 1;
  }
  return spoken.map(({ before, after }) => {
    const [old, now] = [before, after].map((object) => (object && texts.get(object)) || '') as [
      string,
      string,
    ];
    return changedText(old, now);
  });
}

/** Lines so near to a new one can tell what it speaks of. */
const NEAR = 3;

export function changedText(before: string, after: string): ChangedText {
  const [old, now] = [before, after].map((text) => text.split(/\r?\n/)) as [string[], string[]];
  const isNew = without(old);
  const areNew = now.map(isNew);
  const added = now.flatMap((line, at) => {
    if (areNew[at]) return line;
    return areNew.slice(Math.max(at - NEAR, 0), at + NEAR + 1).includes(true) ? asLabel(line) : [];
  });
  return { added: added.join('\n'), removed: old.filter(without(now)).join('\n') };
}

function without(lines: readonly string[]): (line: string) => boolean {
  const known = new Set(lines.map((line) => line.trim()));
  return (line) => !known.has(line.trim());
}

/** A line that stays, such as the name of a new price. Nothing in it is left that could be taken for a new claim. */
function asLabel(line: string): string {
  return line
    .toLowerCase()
    .replaceAll(
      /\d+|\b(?:lifetime|for life|years?|yrs?|months?|mths?|days?)\b|\b(?:no|free|zero)(?= call[ -]?outs?\b)/g,
      '',
    );
}
