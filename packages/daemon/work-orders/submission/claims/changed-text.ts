import { setImmediate } from 'node:timers/promises';
import type { SiteCode } from '../../../repositories/site-code.ts';
import { readBlobs } from '../../repository/read-blobs.ts';
import type { ChangedFile } from '../../repository/submitted-change.ts';
import type { ChangedText } from './audit-claims.ts';
import { standingLines } from './standing-lines.ts';

/** Files that say nothing to a visitor. */
const SILENT =
  /\.(?:css|s[ac]ss|less|map|lock|svg|png|jpe?g|gif|webp|avif|ico|woff2?|ttf|otf|eot|mp4|webm|pdf|zip|gz)$|(?:^|\/)(?:package-lock\.json|pnpm-lock\.yaml|package\.json|tsconfig[^/]*\.json|\.git[^/]*)$|(?:^|\/)node_modules\/|\.min\.js$/i;
/** These are read as text whatever is in them. */
const TEXT =
  /\.(?:html?|mdx?|txt|astro|vue|svelte|[cm]?[jt]sx?|json|ya?ml|toml|php|liquid|njk|hbs|ejs|erb|pug)$/i;
const LARGEST = 20_000_000;

/** The lines that a change adds and takes away, file by file, also those of files that it deletes. */
export async function changedTexts(code: SiteCode, files: readonly ChangedFile[]): Promise<ChangedText[]> {
  const spoken = files.filter(
    ({ path, mode, after }) => (after === null || mode.startsWith('100')) && !SILENT.test(path),
  );
  const texts = new Map<string, string>();
  const named = new Set(
    spoken.filter(({ path }) => TEXT.test(path)).flatMap(({ before, after }) => [before, after]),
  );
  const objects = [...new Set(spoken.flatMap(({ before, after }) => [before, after]))].filter(
    (object) => object !== null,
  );
  let at = 0;
  for await (const content of readBlobs(code, objects)) {
    const object = objects[at]!;
    const isText =
      content.length <= LARGEST && (named.has(object) || !content.subarray(0, 8_000).includes(0));
    texts.set(object, isText ? content.toString().replaceAll('\0', '') : '');
    at += 1;
  }
  const changed: ChangedText[] = [];
  for (const { before, after } of spoken) {
    await setImmediate();
    const [old, now] = [before, after].map((object) => (object && texts.get(object)) || '') as [
      string,
      string,
    ];
    changed.push(changedText(old, now));
  }
  return changed;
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
