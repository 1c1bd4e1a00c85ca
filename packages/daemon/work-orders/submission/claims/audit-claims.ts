import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import type { Auditor, Judgement } from './auditor.ts';
import { NUMBER_KINDS } from './claim-kinds.ts';
import { doubtInWords, factToSave } from './fact-to-save.ts';
import type { Grounds } from './grounds.ts';
import { numberAuditor } from './judge-number.ts';
import { PRICE_AUDITOR } from './judge-price.ts';
import { newClaims } from './new-claims.ts';
import { type Page, pageOf } from './page.ts';
import { pageLines } from './page-lines.ts';
import type { Said } from './phrases.ts';
import { suburbAuditor } from './suburb-claims.ts';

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
export interface CheckedClaims extends ClaimAudit {
  factsToSave: Record<string, string>;
}

type Finding = ClaimAudit['findings'][number];

/** More than anybody reads. The audit has failed long before. */
const MOST_DOUBTS = 200;

/**
 * Holds every business claim of a change against the facts that stand for it.
 *
 * Each file is read line by line, as its visitors see it (`page-lines.ts`). An auditor for each kind of claim finds what the
 * file claims now and claimed before, with the words that stand nearest to each (`phrases.ts`). What is new has to fit a fact
 * of that kind (`judge-price.ts`, `judge-number.ts`, `suburb-claims.ts`), and facts are read by the same rules as pages.
 */
export function auditClaims(texts: readonly ChangedText[], grounds: Grounds): CheckedClaims {
  const findings = new Map<string, Finding>();
  for (const { unread } of texts) {
    if (unread !== undefined && findings.size < MOST_DOUBTS) findings.set(`file ${unread}`, doubtOf(unread));
  }
  let doubts = findings.size;
  const read = readerOf(grounds.names);
  const pages = texts.map(({ added, removed }) => ({ now: read(added), old: read(removed) }));
  const { asked, unconfirmed, facts } = grounds;
  const taken = new Map(Object.entries({ ...asked, ...unconfirmed, ...facts }));
  const factsToSave: Record<string, string> = {};
  const audit = <Claim extends Said, Saved>(auditor: Auditor<Claim, Saved>) => {
    const { category, factKeys } = auditor;
    const saved = auditor.savedIn(facts);
    const judge = judgeBy(auditor, grounds);
    const [before, now] = (['old', 'now'] as const).map((side) =>
      pages.flatMap((page) => auditor.claimsIn(page[side], saved)),
    );
    const { claims, isReworded } = newClaims(before!, now!, auditor);
    for (const claim of claims) {
      if (doubts >= MOST_DOUBTS) return;
      const judgement = judge(claim);
      const isDoubted = judgement.status === 'unverified';
      // Two things with one price take a fact each.
      const name = isDoubted && category === 'price' ? auditor.subject(claim) : '';
      // A number can be right in one place and wrong in the next.
      const key = `${category} ${claim.value} ${judgement.status} ${name}`;
      if (findings.has(key)) continue;
      // What the site said already isn't the change's own claim, unless it is known to be wrong.
      if (isDoubted && isReworded(claim)) continue;
      if (judgement.status !== 'verified') doubts += 1;
      let { detail } = judgement;
      if (isDoubted && judgement.matchedFactKey === null) {
        const wordings = auditor.wordings(claim);
        const isBackedBy = (another: FactValues) => judge(claim, another).status === 'verified';
        const fact = factToSave(wordings, factKeys, taken, isBackedBy);
        if (fact) {
          taken.set(fact.key, fact.words);
          factsToSave[fact.key] = fact.words;
        }
        detail = doubtInWords(wordings, judgement, fact);
      }
      findings.set(key, { category, extracted: claim.extracted, ...judgement, detail });
    }
  };
  for (const kind of NUMBER_KINDS) audit(numberAuditor(kind));
  audit(PRICE_AUDITOR);
  audit(suburbAuditor(grounds));
  const all = [...findings.values()];
  const count = (status: Finding['status']) => all.filter((finding) => finding.status === status).length;
  const verifiedCount = count('verified');
  return {
    factsToSave,
    passed: verifiedCount === all.length,
    verifiedCount,
    unverifiedCount: count('unverified'),
    findings: all.sort((a, b) => Number(a.status === 'verified') - Number(b.status === 'verified')),
  };
}

function doubtOf(unread: string): Finding {
  return {
    category: 'file',
    extracted: `${unread} (too long to check: leave generated data out of the change)`,
    status: 'unverified',
    matchedFactKey: null,
    detail: 'It was not checked: the file, or the change as a whole, is too long for that.',
  };
}

/** What the business is called tells nothing of a claim beside it: "Harbour Plumbing, gas licence 77001". */
function readerOf(names: Grounds['names']): (text: string) => Page {
  const known = names.filter((name) => name.trim().length > 2).map((name) => RegExp.escape(name.trim()));
  const called = new RegExp(`(?<!\\w)(?:${known.join('|') || '(?!)'})(?!\\w)`, 'gi');
  return (text) =>
    pageOf(pageLines(text).map((line) => ({ ...line, text: line.text.replaceAll(called, ' ') })));
}

/**
 * Has claims hold by the facts as they are and as they were when the order was made. With a further fact, it tells what that
 * would change.
 */
function judgeBy<Claim extends Said, Saved>(
  { savedIn, judge }: Auditor<Claim, Saved>,
  { facts, earlierFacts = facts, unconfirmed }: Grounds,
): (claim: Claim, another?: FactValues) => Judgement {
  const [now, earlier, unsure] = [savedIn(facts), savedIn(earlierFacts), savedIn(unconfirmed)];
  return (claim, another) => {
    const withIt = (saved: Saved[]) => (another ? [...saved, ...savedIn(another)] : saved);
    const judgement = judge(claim, withIt(now));
    if (judgement.status === 'verified') {
      const before = judge(claim, withIt(earlier));
      if (before.status === 'verified' || judgement.matchedFactKey === null) return before;
      return unconfirmedBy(judgement.matchedFactKey, claim);
    }
    if (judgement.status === 'mismatch') return judgement;
    const { status, matchedFactKey } = judge(claim, unsure);
    return status === 'verified' && matchedFactKey !== null
      ? unconfirmedBy(matchedFactKey, claim)
      : judgement;
  };
}

/** An agent may have recorded the fact, or written it into the facts file. It may read this too, and can't confirm it. */
function unconfirmedBy(factKey: string, { extracted }: Said): Judgement {
  const doubt = `Only the unconfirmed fact “${factKey}” backs “${cutText(extracted, 120)}”.`;
  return {
    status: 'unverified',
    matchedFactKey: factKey,
    detail: `${doubt} If it is true, it counts once the owner saves it again.`,
  };
}
