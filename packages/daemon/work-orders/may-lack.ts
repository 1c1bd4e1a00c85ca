import type { PagesBefore } from '#engine/storage/control/work-order-submissions.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { CanaryVerifyResult } from '#shared/daemon-registry/outputs/live-checks.ts';
import { parsePageUrl } from '#shared/page-url.ts';
import type { CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import { LAYOUT, type LiveCheck } from '../live-checks/check-live-page.ts';
import { acceptanceChecks, usualChecks } from './add-work-order.ts';

/**
 * How an order speaks of what many a page does without. "A heading for the prices" is not the page's own, "the
 * heading on the page" is there already, and "schema therapy" is what psychologists offer.
 */
const WORDS_FOR: Partial<Record<CanaryCheck, RegExp>> = {
  h1Present:
    /\bh1s?\b|\b(main|missing|no|needs a|page a) heading\b|\ba( \w+)? head(ing|line) (at the top of|for|on|to) (the|this|our)( \w+)? page\b/i,
  rawHtmlTextOk: /\b(from|once|without) (java)?scripts?\b/i,
  canonicalValid: /canonical/i,
  jsonLdValid:
    /structured data|schema(?! therap)|json[- ]?ld|rich (result|snippet)|(business|faq|google) markup/i,
};
/** How an order begins to tell what is to go, and what is to stay as it is or isn't needed. */
const GOES = 'remove|delete|take out';
const STAYS = String.raw`keeps?(?! (break|disappear|fail|go)ing)|leave|preserve|needs? no|no [\w ]*(changes?|needed)|without \w+ing|(don['’]?t|do not) (add|change|need|remove|touch)`;
const SENTENCE_END = /[.;\n]/;
const TO_GO = saidFrom(GOES);
const TO_STAY = saidFrom(STAYS);

/** How a sentence says that files fail to load, and speaks of each kind of them. */
const SAYS_FAULTY =
  /\b(404s?|back|blank|broken|dead|disappeared|fail\w*|fix|gone|lost|mend|missing|no colou?rs|repair|restore|unstyled|vanished)\b/i;
const SAYS_NOT_LOADED =
  /\b(not|no longer|(are|ca|do|does|is|wo)n['’]?t) (\w+ )?(appear|display|exist|found|load|show)/i;
const WORDS_FOR_FILES: Record<string, RegExp> = {
  image: /\b(assets|files|(image|picture|photo|pic|logo|icon|banner|thumbnail)s?)\b/i,
  stylesheet: /\b(assets|files|css|no colou?rs)\b|\b(un)?styl(e|ing)/i,
  script: /\b(assets|files|(java)?scripts?|js)\b/i,
};
/** "No images are missing" tells of no fault, and a picture without its alt text, or with a dead link, is there. */
const SAYS_LOADED = /^\s*no .*(404|broken|missing)|\b(alt|dimensions|field|link|open graph|width)\b/i;

/** The kinds of orders for pages that don't stand yet. */
const FOR_NEW_PAGES: WorkOrderRow['kind'][] = ['new_content', 'local_service', 'local_suburb', 'app_landing'];
/** In a sentence, this tells what a new page does without: "Structured data isn't needed", "The plugin adds the schema". */
const DOES_WITHOUT =
  /\b(already|by itself|fine|later|none|not|plugin|skip|wait|(no|without)(?! (\w+ )?(errors?|warnings?)))\b|n['’]t\b/i;

/**
 * The checks for what an order's pages have to show, also where they never had it. Of a page that stands, only the title
 * tells: the brief and the checks mostly name such things to say that they are to stay.
 */
export function askedFor(order: WorkOrderRow): string[] {
  const isNew = FOR_NEW_PAGES.includes(order.kind);
  const sentences = (isNew ? textOf(order) : order.title)
    .replaceAll(TO_GO, '')
    .replaceAll(TO_STAY, '')
    .split(SENTENCE_END);
  return namedIn(sentences.filter((each) => !(isNew && DOES_WITHOUT.test(each))).join('\n'));
}

/**
 * What each page of an order can do without: what it lacked before, and what the order has removed. Where nobody knows
 * what it lacked, all but its text.
 */
export function mayLack(order: WorkOrderRow, before: PagesBefore['before'] = {}): LiveCheck['mayLack'] {
  const asked = askedFor(order);
  const removed = namedIn((textOf(order).match(TO_GO) ?? []).join('\n'));
  return (address) =>
    [...(before[placeOf(address)] ?? [...LAYOUT, 'h1Present']), ...removed].filter(
      (each) => !asked.includes(each),
    );
}

/** An order as its maker wrote it, without the checks that are usual. */
function textOf(order: WorkOrderRow): string {
  const usual = usualChecks(order.kind);
  const own = acceptanceChecks(order).filter((check) => !usual.includes(check));
  return [order.title, order.brief_md, ...own].join('\n');
}

/** Whether an order is to mend a dead file: it names that or, in a sentence about a fault, the kind. */
export function isToMend(
  order: WorkOrderRow,
  { url, kind }: CanaryVerifyResult['deadAssets'][number],
): boolean {
  const name = /[^/]+\.\w+$/.exec(new URL(url).pathname)?.[0];
  if (name !== undefined && textOf(order).includes(name)) return true;
  const text = order.kind === 'technical_repair' ? textOf(order) : order.title;
  // A page called "/photos" is no picture.
  const sentences = text
    .replaceAll(/\B\/\S+/g, '')
    .replaceAll(TO_STAY, '')
    .split(SENTENCE_END);
  return sentences.some(
    (each) =>
      WORDS_FOR_FILES[kind]!.test(each) &&
      (SAYS_FAULTY.test(each) || SAYS_NOT_LOADED.test(each)) &&
      !SAYS_LOADED.test(each),
  );
}

/** Finds what an order says from such words on, up to where it tells of something else. */
function saidFrom(words: string): RegExp {
  return new RegExp(String.raw`\b(${words})\b((?!\b(${GOES}|${STAYS}|add|but|fix|from)\b)[^.;\n])*`, 'gi');
}

function namedIn(text: string): string[] {
  return Object.entries(WORDS_FOR).flatMap(([check, words]) => (words.test(text) ? check : []));
}

/** A preview has its page at the same place of another host. */
export function placeOf(address: string): string {
  const { path, search } = parsePageUrl(address)!;
  return path + search;
}
