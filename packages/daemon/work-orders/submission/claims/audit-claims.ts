import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import { type AskedFacts, askForPrices } from './ask-for-prices.ts';
import { type Auditor, doubted, type Finding, type Judgement, unconfirmedBy } from './auditor.ts';
import { doubtInWords, factToSave } from './fact-to-save.ts';
import type { Grounds } from './grounds.ts';
import { newClaims } from './new-claims.ts';
import { numberAuditor } from './number-auditor.ts';
import { NUMBER_KINDS } from './number-kinds.ts';
import { type Page, pageOf } from './page.ts';
import { pageLines } from './page-lines.ts';
import { PRICE_AUDITOR } from './price-auditor.ts';
import type { Said } from './said.ts';
import { suburbAuditor } from './suburb-auditor.ts';

/** A file that a change touches. Of a long one, only what is near a changed line. */
export interface ChangedText {
  /** As it is now, with what was there before. */
  added: string;
  /** As it was. */
  removed: string;
  /** The path of a file that says too much for anybody to check. */
  unread?: string;
}

/** What was found, and what the owner is asked to save for it, by the keys of the facts. */
export interface CheckedClaims extends ClaimAudit, AskedFacts {}

/** More than anybody answers at once. The rest is told once these are settled. */
const MOST_DOUBTS = 40;

/**
 * Holds every business claim of a change against the facts that stand for it.
 *
 * Each file is read line by line, as its visitors see it (`page-lines.ts`). An auditor for each kind of claim finds what the
 * file claims now and claimed before, with the words that stand nearest to each (`phrases.ts`). What is new has to fit a fact
 * of that kind (`price-auditor.ts`, `number-auditor.ts`, `suburb-auditor.ts`). The same rules tell what a value in a fact is
 * for.
 *
 * Of a text that was handed in for whole pages, `claimsForPages` tells what is new. There, also what stands on them already
 * has to agree with the facts.
 */
export function auditClaims(
  texts: readonly ChangedText[],
  grounds: Grounds,
  compare: typeof newClaims = newClaims,
): CheckedClaims {
  const { asked, facts, earlierFacts = facts, unconfirmed, names } = grounds;
  const old = texts.map(({ removed }) => readPage(removed, names));
  const now = texts.map(({ added }) => readPage(added, names));
  const unread = texts.flatMap((text) => text.unread ?? []).slice(0, MOST_DOUBTS);
  // A number can be right in one place and wrong in the next, so each can be among both.
  const doubts = new Map(unread.map((path) => [path, doubtOf(path)]));
  const backed = new Map<string, Finding>();
  const factsToSave: Record<string, string> = {};
  const taken = { ...asked, ...unconfirmed, ...facts };
  const audit = <Claim extends Said, Saved>(auditor: Auditor<Claim, Saved>) => {
    const { category, savedIn, judge } = auditor;
    const saved = savedIn(facts);
    const savedEarlier = savedIn(earlierFacts);
    const withUnconfirmed = savedIn({ ...facts, ...unconfirmed });
    const claimsOn = (pages: readonly Page[]) => pages.flatMap((page) => auditor.claimsIn(page, saved));
    const { claims, isOld, judgeOld } = compare(claimsOn(old), claimsOn(now), auditor);
    /** Those that the owner is asked about together. */
    const together = new Map<Claim, Finding>();
    const nameOf = (claim: Claim) => cutText(auditor.wordings(claim)[0]!, 120);
    /** What the owner reads of a doubted claim, and is asked to save for it. */
    const explained = (claim: Claim, { matchedFactKey, detail }: Judgement) => {
      if (matchedFactKey !== null) return unconfirmedBy(matchedFactKey, claim);
      const { status, matchedFactKey: key } = judge(claim, withUnconfirmed);
      // Beside further facts, a confirmed one may fit better too.
      if (status === 'verified' && key !== null && key in unconfirmed) return unconfirmedBy(key, claim);
      // Where a fact has its amount, the owner decides on a price alone.
      if (category === 'price' && detail === '') return doubted();
      const fact = factToSave(claim, auditor, saved, { ...taken, ...factsToSave });
      if (fact) factsToSave[fact.key] = fact.words;
      const claimed = fact?.words ?? nameOf(claim);
      // Of suburbs, the detail tells of jobs.
      const hasValueOfFact = detail !== '' && category !== 'suburb';
      return doubted(doubtInWords(claimed, fact?.key, detail, hasValueOfFact));
    };
    for (const claim of claims) {
      if (doubts.size >= MOST_DOUBTS) break;
      let judgement = judge(claim, saved);
      // An agent may have written what the facts file says since the order was made.
      const isNew = judgement.status === 'verified' && judge(claim, savedEarlier).status !== 'verified';
      if (isNew) judgement = { ...judgement, status: 'unverified' };
      const isDoubted = judgement.status === 'unverified';
      const found = judgement.status === 'verified' ? backed : doubts;
      // Two things with one price take a fact each.
      const key = `${category} ${claim.value} ${category === 'price' ? auditor.subject(claim) : ''}`;
      if (found.has(key)) continue;
      if (isDoubted) {
        // What the site said already isn't the change's own claim, unless it is known to be wrong.
        const doubt = isOld(claim) ? judgeOld?.(claim, saved) : explained(claim, judgement);
        if (!doubt) continue;
        judgement = doubt;
      }
      const { status, matchedFactKey, detail } = judgement;
      const told = detail || `No verified fact backs “${nameOf(claim)}”.`;
      const finding = { category, extracted: claim.extracted, status, matchedFactKey, detail: told };
      if (status === 'mismatch' || detail === '') together.set(claim, finding);
      found.set(key, finding);
    }
    return together;
  };
  for (const kind of NUMBER_KINDS) audit(numberAuditor(kind));
  const prices = askForPrices(audit(PRICE_AUDITOR), grounds, { ...taken, ...factsToSave });
  audit(suburbAuditor(grounds));
  const findings = [...doubts.values(), ...backed.values()];
  return {
    questions: prices.questions,
    factsToSave: { ...factsToSave, ...prices.factsToSave },
    passed: doubts.size === 0,
    verifiedCount: backed.size,
    unverifiedCount: findings.filter(({ status }) => status === 'unverified').length,
    findings,
  };
}

function doubtOf(unread: string): Finding {
  const extracted = `${unread} (too long to check: leave generated data out of the change)`;
  const detail = `${unread} is too long to check. Leave generated data out of the change.`;
  return { category: 'file', extracted, ...doubted(detail) };
}

/** What the business is called tells nothing of a claim beside it: "Harbour Plumbing, gas licence 77001". */
function readPage(text: string, names: readonly string[]): Page {
  const known = names.filter((name) => name.trim().length > 2).map((name) => RegExp.escape(name.trim()));
  const called = new RegExp(`(?<!\\w)(?:${known.join('|') || '(?!)'})(?!\\w)`, 'gi');
  return pageOf(pageLines(text).map((line) => ({ ...line, text: line.text.replaceAll(called, ' ') })));
}
