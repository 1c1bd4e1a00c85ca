/*
 * Takes an answer that was pasted in, checks its parts, stores its text as evidence and its
 * verdict as a row, and returns that row as a sample with a summary of its own. The checks come
 * first and throw invalid_input with the field at fault, so a refused request leaves neither
 * evidence nor a row. The names of rivals come from earlier maps checks in the same workspace, so
 * the verdict depends on what was observed before the import.
 */
import { all } from '#engine/storage/query.ts';
import { insertVisibilityObservation } from '#engine/storage/workspace/visibility-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { namedIn } from '#gsc-segments/business-names.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import type { Stored } from '../service-context.ts';
import { ownAddresses } from '../sites/own-hosts.ts';
import { requireSite } from '../sites/require-site.ts';
import { assessAnswer } from './assess-answer.ts';
import { sampleOf } from './sample-of.ts';
import { summaryOf } from './site-answers.ts';

type Asked = DaemonInput<'visibility.importManual'>;

/**
 * Limits in UTF-16 units, as string length counts them, so most emoji take two. They apply after
 * trimming, and the limit itself still passes: a question of 300 is kept and one of 301 refused.
 * The one for citations holds for a single address.
 */
const LONGEST = { prompt: 300, answerText: 64_000, citations: 512 };
const MOST_CITATIONS = 40;

/** Keeps an answer that somebody copied by hand, and looks for the business in it. */
export async function importAnswer(
  { stores }: Stored,
  asked: Asked,
): Promise<DaemonOutput<'visibility.importManual'>> {
  const { workspace, layout } = stores;
  const site = requireSite(workspace, { siteUid: asked.siteUid });
  const prompt = textIn(asked, 'prompt');
  const answer = textIn(asked, 'answerText');
  const citations = addressesIn(asked);
  const observedAt = momentIn(asked);
  // The hash has to be known before the row is written, as the row refers to the text by it.
  const answerBlobSha256 = await saveEvidence(layout, answer);
  const row = insertVisibilityObservation(workspace, {
    ...assessAnswer(workspace, site, {
      text: answer,
      // Nobody has to list the addresses, so without any it isn't known what the answer cites.
      cited: citations.length > 0 ? citations.some(ownAddresses(stores, site)) : null,
      named: neighboursIn(workspace, site.site_uid, answer),
    }),
    prompt,
    citations,
    answerBlobSha256,
    observedAt,
    siteUid: site.site_uid,
    engine: asked.engine,
    source: 'manual',
    // Answers are compared from batch to batch, and only those from the same place.
    batchId: `manual_${uuidv7()}`,
    locationCode: asked.locationCode ?? site.default_location_code,
  });
  // A fresh batch id means that no other answer shares this batch, so the one sample is the whole
  // of it and rates can be only 0, 1 or null.
  const sample = sampleOf(row);
  return { sample, summary: summaryOf([sample]) };
}

/** The businesses beside the site on maps that an answer names. In searches, pages have titles that say more than a name. */
function neighboursIn({ db }: WorkspaceStore, siteUid: string, answer: string): string[] {
  // json_each turns the stored list into one row for each rival. The type checks pass over entries
  // that aren't objects and titles that aren't text, and DISTINCT keeps a rival that was seen in
  // many checks from being named many times. There is no limit on the date, so old checks count
  // too.
  const neighbours = all<{ title: string }>(
    db,
    `SELECT DISTINCT result.value ->> 'title' AS title
     FROM rank_observations, json_each(top3_competitors_json) AS result
     WHERE site_uid = :siteUid AND kind IN ('local_pack', 'maps_pin') AND result.type = 'object'
       AND json_type(result.value, '$.title') = 'text'`,
    { siteUid },
  );
  return neighbours.map(({ title }) => title).filter(namedIn(answer));
}

function textIn(asked: Asked, field: 'prompt' | 'answerText'): string {
  const text = asked[field].trim();
  const what = field === 'prompt' ? 'question' : 'answer';
  if (text === '') throw new AppError('invalid_input', `The ${what} is empty.`, { field });
  if (text.length > LONGEST[field]) {
    throw new AppError('invalid_input', `The ${what} has more than ${LONGEST[field]} characters.`, { field });
  }
  return text;
}

function addressesIn({ citations = [] }: Asked): string[] {
  const field = 'citations';
  // Trimming comes before the blanks and the doubles are dropped, so [" a.example ", "a.example",
  // ""] becomes one address, and the limit counts what is left. The Set keeps the order in which
  // they were given.
  const addresses = [...new Set(citations.map((address) => address.trim()).filter(Boolean))];
  if (addresses.length > MOST_CITATIONS) {
    throw new AppError('invalid_input', `An answer is kept with at most ${MOST_CITATIONS} addresses.`, {
      field,
    });
  }
  if (addresses.some((address) => address.length > LONGEST.citations)) {
    const message = `A cited address has more than ${LONGEST.citations} characters.`;
    throw new AppError('invalid_input', message, { field });
  }
  return addresses;
}

function momentIn({ observedAt }: Asked): string {
  const now = Date.now();
  // Without a moment it is now, which passes. A text that can't be read gives NaN, and as no
  // comparison with NaN holds, the negated test refuses it too; "at > now" would let it through.
  const at = observedAt === undefined ? now : Date.parse(observedAt);
  // One from the future would stay the latest answer for as long.
  if (!(at <= now)) {
    throw new AppError('invalid_input', 'This is no moment at which the answer can have been given.', {
      field: 'observedAt',
    });
  }
  // What is stored comes from the parsed instant and not from the caller's way of writing it.
  return isoUtcNow(new Date(at));
}
