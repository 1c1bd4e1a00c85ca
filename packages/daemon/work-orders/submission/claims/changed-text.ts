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
  const texts = new Map<string, string[]>();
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
    texts.set(object, isText ? linesOf(content.toString().replaceAll('\0', '')) : []);
    at += 1;
  }
  return spoken.map(({ before, after }) => {
    const [old, now] = [before, after].map((object) => (object && texts.get(object)) || []) as [
      string[],
      string[],
    ];
    return { added: without(now, old), removed: without(old, now) };
  });
}

function linesOf(text: string): string[] {
  return text.split(/\r?\n/);
}

function without(lines: string[], others: string[]): string {
  const known = new Set(others.map((line) => line.trim()));
  return lines.filter((line) => !known.has(line.trim())).join('\n');
}
