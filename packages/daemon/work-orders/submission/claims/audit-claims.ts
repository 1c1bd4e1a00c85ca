import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import { type AskedFacts, askForFacts, type Doubts } from './ask-for-facts.ts';
import { askForNumbers } from './ask-for-numbers.ts';
import { askForPrices } from './ask-for-prices.ts';
import { askForSuburbs } from './ask-for-suburbs.ts';
import {
  type Auditor,
  doubted,
  type Finding,
  type Judgement,
  type JudgeNew,
  unbacked,
  unconfirmedBy,
} from './auditor.ts';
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
  /** It is still there, as a site's footer is once a page has a new text. */
  stays?: boolean;
  /** The path of a file that says too much for anybody to check. */
  unread?: string;
}

/** What was found, and what the owner is asked about it. */
export interface CheckedClaims extends ClaimAudit, AskedFacts {}

/** More than anybody answers at once. The rest is told once these are settled. */
const MOST_DOUBTS = 40;

/**
 * Holds every business claim of a change against the facts that stand for it.
 *
 * Each file is read line by line, as its visitors see it (`page-lines.ts`). An auditor for each kind of claim finds what the
 * file claims now and claimed before, with the words that stand nearest to each (`phrases.ts`). What is new has to fit a fact
 * of that kind (`price-auditor.ts`, `number-auditor.ts`, `suburb-auditor.ts`). The same rules tell what a value in a fact is
 * for. What fits none is asked for, each kind in its own way, so that the owner can settle it by saving a few facts
 * (`ask-for-prices.ts`, `ask-for-numbers.ts`, `ask-for-suburbs.ts`).
 *
 * Of a text that was handed in for whole pages, `claimsForPages` tells what is new. There, also what stands on them already
 * has to agree with the facts.
 */
export function auditClaims(
  texts: readonly ChangedText[],
  grounds: Grounds,
  compare: typeof newClaims = newClaims,
): CheckedClaims {
  const { facts, earlierFacts = facts, unconfirmed, names } = grounds;
  const old = texts.map(({ removed }) => readPage(removed, names));
  const now = texts.map(({ added }) => readPage(added, names));
  const unread = texts.flatMap((text) => text.unread ?? []).slice(0, MOST_DOUBTS);
  // A number can be right in one place and wrong in the next, so each can be among both.
  const doubts = new Map(unread.map((path) => [path, doubtOf(path)]));
  const backed = new Map<string, Finding>();
  const asked: AskedFacts[] = [
    { factsToSave: {}, questions: Array.from(doubts.values(), ({ detail }) => detail) },
  ];
  const audit = <Claim extends Said, Saved extends { factKey: string }>(
    auditor: Auditor<Claim, Saved>,
    ask: (doubts: Doubts<Claim, Saved>) => AskedFacts,
  ) => {
    const { category, savedIn, judge, subject, wordings } = auditor;
    const saved = savedIn(facts);
    const savedEarlier = savedIn(earlierFacts);
    const withUnconfirmed = savedIn({ ...facts, ...unconfirmed });
    const claimsOn = (pages: readonly Page[]) => auditor.claimsIn(pages, saved);
    const [stood, said] = [claimsOn(old), claimsOn(now)];
    // Most work says nothing new, and then needs no look for what that replaces.
    let judgeNew: JudgeNew<Claim, Saved> | undefined;
    const { claims, isOld, judgeOld } = compare(stood, said, auditor);
    const judged = (claim: Claim): Judgement | undefined => {
      let judgement = judge(claim, saved);
      if (judgement.status === 'verified') {
        if (judge(claim, savedEarlier).status === 'verified') return judgement;
        // An agent may have written what the facts file says since the order was made.
        judgement = unconfirmedBy(judgement.matchedFactKey!);
      }
      const isContradicted = judgement.status === 'mismatch';
      // What the site said already isn't the change's own claim, unless it is known to be wrong.
      if ((!isContradicted || judgeOld) && isOld(claim)) return judgeOld?.(claim, saved);
      if (isContradicted) return judgement;
      judgeNew ??= auditor.judgeNew?.({
        said,
        stood,
        replaced: claimsOn(old.filter((_, at) => !texts[at]!.stays)),
      });
      const contradiction = judgeNew?.(claim, saved);
      if (contradiction) return contradiction;
      const { status, matchedFactKey: key } = judge(claim, withUnconfirmed);
      // Beside further facts, a confirmed one may fit better too.
      return status === 'verified' && key !== null && key in unconfirmed ? unconfirmedBy(key) : judgement;
    };
    const doubted = new Map<Claim, Judgement>();
    for (const claim of claims) {
      if (doubts.size >= MOST_DOUBTS) break;
      const judgement = judged(claim);
      if (!judgement) continue;
      const { status, matchedFactKey, detail } = judgement;
      const found = status === 'verified' ? backed : doubts;
      // Two things with one price take a fact each.
      const key = `${category} ${claim.value} ${category === 'price' ? subject(claim) : ''}`;
      if (found.has(key)) continue;
      if (status !== 'verified') doubted.set(claim, judgement);
      const isUnknown = status === 'unverified' && matchedFactKey === null;
      found.set(key, {
        category,
        extracted: claim.extracted,
        status,
        matchedFactKey,
        detail: isUnknown ? unbacked(cutText(wordings(claim)[0]!, 120), judgement) : detail,
      });
    }
    if (doubted.size > 0) asked.push(askForFacts({ doubted, said, stood, auditor, grounds }, ask));
  };
  for (const kind of NUMBER_KINDS) audit(numberAuditor(kind), askForNumbers(kind));
  audit(PRICE_AUDITOR, askForPrices);
  audit(suburbAuditor(grounds), askForSuburbs);
  const findings = [...doubts.values(), ...backed.values()];
  return {
    questions: asked.flatMap(({ questions }) => questions),
    factsToSave: Object.assign({}, ...asked.map(({ factsToSave }) => factsToSave)),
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
