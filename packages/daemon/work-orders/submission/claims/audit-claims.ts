import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import type { ShownLine } from './boxed-lines.ts';
import { CLAIM_KINDS, type ClaimKind } from './claim-kinds.ts';
import { type FactText, factTexts } from './fact-texts.ts';
import type { Grounds } from './grounds.ts';
import {
  ANY_WORK,
  type Claim,
  type Judgement,
  judgeClaim,
  LANDLINE,
  statementsOf,
  whichIn,
} from './judge-claim.ts';
import { LinedText } from './lined-text.ts';
import type { Kind } from './names-around.ts';
import { type Phrase, phrasesOf, type Said } from './phrases.ts';
import { shownLines } from './shown-lines.ts';
import { standingLines } from './standing-lines.ts';
import { citiesOf, namesPlace, suburbsIn } from './suburb-claims.ts';
import { speaksOfPlace } from './suburb-names.ts';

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

/** How claims of one kind are found and judged. */
interface Auditor<Found extends Said> {
  category: string;
  factKeys: readonly string[];
  find(text: LinedText): Found[];
  /** With a fact that doesn't stand yet, it tells what that would change. */
  judge(claim: Found, another?: FactValues): Judgement | null;
  /** What a fact can say to mean the same, the shortest first. */
  wordings(claim: Found): string[];
  /** What the words with it say that it is of. */
  named(claim: Found): ReadonlySet<string>;
  /** The same in one text, where that is more than a guess. */
  subject(claim: Found): string;
}

/** More than anybody reads. The audit has failed long before. */
const MOST_DOUBTS = 200;

/** Holds every business claim of a change against the facts that stand for it. */
export function auditClaims(texts: readonly ChangedText[], grounds: Grounds): CheckedClaims {
  const findings = new Map<string, Finding>();
  for (const { unread } of texts) {
    if (unread !== undefined && findings.size < MOST_DOUBTS) findings.set(`file ${unread}`, doubtOf(unread));
  }
  let doubts = findings.size;
  // What the business is called tells nothing of a claim beside it: "Harbour Plumbing, gas licence 77001".
  const known = grounds.names
    .filter((name) => name.trim().length > 2)
    .map((name) => RegExp.escape(name.trim()));
  const called = new RegExp(`(?<!\\w)(?:${known.join('|') || '(?!)'})(?!\\w)`, 'gi');
  const compared = texts.map((text) => compareLines(text, called));
  const { asked, unconfirmed, facts } = grounds;
  const taken = new Map(Object.entries({ ...asked, ...unconfirmed, ...facts }));
  const factsToSave: Record<string, string> = {};
  const audit = <Found extends Said>(auditor: Auditor<Found>) => {
    const { category, judge, named } = auditor;
    const found = compared.map((file) => claimsOf(file, auditor));
    // What moves to another page is nothing new, so all that was taken away counts.
    const before = new SaidBefore();
    for (const { gone } of found) {
      for (const claim of gone) for (const end of endsOf(claim)) before.add(end, named(claim));
    }
    for (const { claimed } of found) {
      for (const claim of claimed) {
        if (doubts >= MOST_DOUBTS) return;
        const judgement = judge(claim);
        if (!judgement) continue;
        const isDoubted = judgement.status === 'unverified';
        // Two things with one price take a fact each.
        const name = isDoubted && category === 'price' ? keyOf(named(claim)) : '';
        // A number can be right in one place and wrong in the next.
        const key = `${category} ${claim.value} ${judgement.status} ${name}`;
        if (findings.has(key)) continue;
        // What the site said already isn't the change's own claim, unless it is known to be wrong.
        if (isDoubted && endsOf(claim).every((end) => before.has(end, named(claim)))) continue;
        if (judgement.status !== 'verified') doubts += 1;
        const isNowhere = isDoubted && judgement.matchedFactKey === null;
        const fact = isNowhere ? factToSave(auditor, claim, taken) : null;
        if (fact) {
          taken.set(fact.key, fact.words);
          factsToSave[fact.key] = fact.words;
        }
        const detail = isNowhere ? doubtInWords(auditor.wordings(claim), judgement, fact) : judgement.detail;
        findings.set(key, { category, extracted: claim.extracted, ...judgement, detail });
      }
    }
  };
  for (const kind of CLAIM_KINDS) audit(byBoth((held) => auditorOf(kind, held), grounds));
  audit(byBoth(suburbAuditor, grounds));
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

/** A file as it was and as it is now, with the places that the lines of each have in the other one. */
interface ComparedFile {
  old: LinedText;
  now: LinedText;
  inNow: ReadonlyMap<number, number>;
  inOld: ReadonlyMap<number, number>;
}

function compareLines({ added, removed }: ChangedText, called: RegExp): ComparedFile {
  const [old, now] = [removed, added].map((text) =>
    shownLines(text).map((line) => ({ ...line, text: line.text.replaceAll(called, ' ') })),
  ) as [ShownLine[], ShownLine[]];
  const pairs = standingLines(
    old.map(({ text }) => text),
    now.map(({ text }) => text),
  );
  return {
    old: new LinedText(old),
    now: new LinedText(now),
    inNow: new Map(pairs.map((pair) => [pair.old, pair.now])),
    inOld: new Map(pairs.map((pair) => [pair.now, pair.old])),
  };
}

/** What a file no longer says, and what it says that it didn't say there. */
function claimsOf<Found extends Said>(
  { old, now, inNow, inOld }: ComparedFile,
  { category, find, subject }: Auditor<Found>,
): { gone: Found[]; claimed: Found[] } {
  const isPrice = category === 'price';
  const [before, after] = [find(old), find(now)];
  const said = (claim: Found) => `${claim.value} ${subject(claim)}`;
  const [saidBefore, saidNow] = [before, after].map((claims) => new Set(claims.map(said)));
  const stands = (text: LinedText, { start, end }: Found, others: ReadonlyMap<number, number>) =>
    others.has(text.lineAt(start)) && others.has(text.lineAt(end - 1));
  return {
    gone: before.filter((claim) => {
      const line = old.lineAt(claim.start);
      if (!stands(old, claim, inNow)) return true;
      // A price that stays below another name, and a phone number that becomes a link, are said anew.
      return isPrice
        ? !saidNow!.has(said(claim))
        : old.lines[line]!.told !== now.lines[inNow.get(line)!]!.told;
    }),
    claimed: after.filter(
      (claim) => !stands(now, claim, inOld) || (isPrice && !saidBefore!.has(said(claim))),
    ),
  };
}

/** Who wrote "$450 to $650" may also write "from $450", and who wrote "(08) 9335 1234" also "9335 1234". */
function endsOf({ value }: Said): string[] {
  return LANDLINE.test(value) ? [value, value.slice(2)] : value.split('-');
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

interface FactToSave {
  key: string;
  words: string;
}

/**
 * The fact that would back a claim, if one can. Whether it does is tried out, since the same rule will judge it. Saving a
 * fact replaces the one with its key, so each gets a key of its own, and the same words are asked for under one.
 */
function factToSave<Found extends Said>(
  { factKeys, judge, wordings }: Auditor<Found>,
  claim: Found,
  taken: ReadonlyMap<string, unknown>,
): FactToSave | null {
  const texts = wordings(claim);
  const wordsFor = (key: string) =>
    texts.find(
      (text) =>
        (!taken.has(key) || taken.get(key) === text) && judge(claim, { [key]: text })?.status === 'verified',
    );
  for (const name of factKeys) {
    let key = name;
    for (let count = 2; taken.has(key) && !wordsFor(key); count += 1) key = `${name}_${count}`;
    const words = wordsFor(key);
    if (words) return { key, words };
  }
  return null;
}

/** Tells of a claim that nothing backs, and what to do about it. */
function doubtInWords(texts: string[], { detail }: Judgement, fact: FactToSave | null): string {
  const [alone, inSentence = alone] = texts;
  const claimed = fact?.words ?? cutText(inSentence!, 120);
  const advice = fact
    ? `If it is true, save these words under the fact key “${fact.key}”.`
    : 'Have it put in other words, or taken out.';
  return [`No verified fact backs “${claimed}”.`, detail, advice].filter(Boolean).join(' ');
}

/** The claims that a change took away. */
class SaidBefore {
  /** The words for all that had a value, with an empty one where nothing said what it was of. */
  readonly #wordsOf = new Map<string, Set<string>>();
  /** Those of names that fit any work, such as "Repairs". */
  readonly #generalOf = new Map<string, Set<string>>();
  /** Which values each thing had. */
  readonly #valuesOf = new Map<string, Set<string>>();

  add(value: string, name: ReadonlySet<string>): void {
    const words = this.#wordsOf.getOrInsert(value, new Set());
    for (const word of name.size > 0 ? name : ['']) words.add(word);
    if (name.size > 0) this.#valuesOf.getOrInsert(keyOf(name), new Set()).add(value);
    if (!name.isSubsetOf(ANY_WORK)) return;
    const general = this.#generalOf.getOrInsert(value, new Set());
    for (const word of name) general.add(word);
  }

  /** Somebody may have reworded the line, but not made another thing of it nor given it another's value. */
  has(value: string, name: ReadonlySet<string>): boolean {
    const values = this.#valuesOf.get(keyOf(name));
    if (values) return values.has(value);
    const words = this.#wordsOf.get(value);
    if (!words) return false;
    if (name.size === 0 || words.has('')) return true;
    // The repair of a tap and that of a roof have only the work in common.
    const telling = name.isSubsetOf(ANY_WORK) ? name : name.difference(ANY_WORK);
    return !telling.isDisjointFrom(words) || !name.isDisjointFrom(this.#generalOf.get(value) ?? new Set());
  }
}

function keyOf(name: ReadonlySet<string>): string {
  return [...name].sort().join(' ');
}

/** Has claims hold by the facts as they are and as they were when the order was made. */
function byBoth<Found extends Said>(
  auditorFor: (grounds: Grounds) => Auditor<Found>,
  grounds: Grounds,
): Auditor<Found> {
  const now = auditorFor(grounds);
  const earlier = auditorFor({ ...grounds, facts: grounds.earlierFacts ?? grounds.facts });
  return {
    ...now,
    judge(claim, another) {
      const judgement = now.judge(claim, another);
      if (judgement?.status !== 'verified') return judgement;
      const before = earlier.judge(claim, another);
      if (before?.status === 'verified' || judgement.matchedFactKey === null) return before;
      return unconfirmedBy(judgement.matchedFactKey, claim);
    },
  };
}

function auditorOf(kind: ClaimKind, { facts, unconfirmed }: Grounds): Auditor<Claim> {
  const statements = statementsOf(kind, facts);
  const doubtful = statementsOf(kind, unconfirmed);
  const knownNames = [...statements, ...doubtful].map(({ name }) => name).filter(({ size }) => size > 0);
  return {
    category: kind.category,
    factKeys: kind.factKeys,
    find: (text) => claimsIn(kind.category === 'price' ? { ...kind, knownNames } : kind, text),
    judge(claim, another = {}) {
      // Under a heading such as "Solar rebates", a price that stands alone is the business's own.
      if (kind.category === 'price' && claim.ownWords.size > 0 && isOfTheState(claim)) return null;
      const judgement = judgeClaim(kind, claim, [...statements, ...statementsOf(kind, another)]);
      if (judgement.status !== 'unverified') return judgement;
      const { status, matchedFactKey } = judgeClaim(kind, claim, doubtful);
      return status === 'verified' ? unconfirmedBy(matchedFactKey!, claim) : judgement;
    },
    wordings({ extracted, value, text, before, behind }) {
      const isPrice = kind.category === 'price';
      // In data, prices have no sign.
      const plain = `${before} ${isPrice ? '$' : ''}${value} ${behind}`;
      // Alone, "No call-out fee" would say more than with "in Fremantle", and a branch's number would be that of all.
      const saysMore = isPrice || (kind.category === 'phone' && speaksOfPlace(text));
      const texts = [saysMore ? text : extracted, text, plain];
      return [...texts.map(withoutCode), ...texts].map(withoutMarks);
    },
    // "Most popular" beside a name that the facts know makes it no other one, but a size does.
    named: (claim) => {
      const words = namedIn(claim);
      const things = knownNames.filter((name) => name.isSubsetOf(claim.words));
      const its = keyOf(words.difference(claim.words));
      return kind.category === 'price' && things.length > 0
        ? new Set(things.map((name) => `${keyOf(name)} ${its}`))
        : words;
    },
    subject: (claim) => (claim.isNamed || claim.ownWords.size > 0 ? keyOf(namedIn(claim)) : ''),
  };
}

function namedIn({ words, before, behind }: Phrase): ReadonlySet<string> {
  const phrase = `${before} ${behind}`;
  return words.union(new Set(phrase.match(/\d+/g))).union(whichIn(phrase));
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

const STATE_TERM = String.raw`\b(?:rebates?|subsid(?:y|ies|ised)|grants?|incentives?|fines|fined|fine (?:for|is|of|up|you)|penalt(?:y|ies)|stcs?|levy|levies)\b`;
const OF_THE_STATE = new RegExp(
  String.raw`${STATE_TERM}|\b(?:government|medicare|council|department)\s(?:gives?|pays?|charges?|covers?)\b`,
  'i',
);
/** "Systems from $2,990 after rebates" tells what the business takes. */
const NET_OF_IT = new RegExp(
  String.raw`\b(?:after|any|before|incl\w*|less|minus|no|plus|with|without)\b[^$]{0,40}?${STATE_TERM}|${STATE_TERM} (?:applied|deducted|incl\w*)`,
  'gi',
);

/** What the state gives or takes is no price of the business. */
function isOfTheState({ before, behind }: Claim): boolean {
  const besides = before.replace(/\bafter [^$]{0,40}?(?:rebates?|incentives?|stcs?)\b/i, ' ');
  return OF_THE_STATE.test(besides) || OF_THE_STATE.test(behind.replaceAll(NET_OF_IT, ' '));
}

/** Without the names of tags and of what they hold, which in some data tell what a number is. */
function withoutCode(text: string): string {
  return text.replaceAll(/<(?:meta\b[^<>]*?content=|\w+)|\b[\w-]+=(?=["'{])|"[\w-]+"\s?:/g, ' ');
}

/** As people write it who don't write programs, and without brackets that lack the other one. */
function withoutMarks(text: string): string {
  return text
    .replaceAll(/\b(?:name|title|price)["']?\s?[:=]/gi, ' ')
    .replaceAll(/(?:[\s"`{}|*#<>=]|(?<!\w)'|'(?!\w)|\((?![^()]*\))|(?<!\([^()]*)\))+/g, ' ')
    .replaceAll(/[ .,]+(?=[,:])|(?<=:),|^(?:[\s,:;&-]|(?:and|but|or|plus|then)\b)+|[\s,:;&/-]+$/gi, '');
}

function claimsIn(kind: ClaimKind & Kind, text: LinedText): Claim[] {
  const found = kind.find(text.text);
  const phrases = phrasesOf(text, found, kind);
  return found.map((said, at) => ({
    ...said,
    ...phrases[at]!,
    beside: new Set(
      found
        .slice(Math.max(at - 3, 0), at + 4)
        .filter(({ start }) => Math.abs(start - said.start) < 200)
        .map(({ value }) => value),
    ),
  }));
}

function suburbAuditor({ facts, unconfirmed, names, ...records }: Grounds): Auditor<Said> {
  const known = factTexts(facts);
  const doubtful = factTexts(unconfirmed);
  const places = [...records.places, ...names];
  const cities = new Set([...places, ...known.map(({ text }) => text)].flatMap(citiesOf));
  return {
    category: 'suburb',
    factKeys: ['service_areas'],
    find: ({ text }) => suburbsIn(text),
    judge(claim, another = {}) {
      const { value } = claim;
      // A key can name one too, as that of a branch's phone does.
      const isNamed = ({ key, text }: FactText) => namesPlace(text, value) || namesPlace(key, value);
      const fact = [...known, ...factTexts(another)].find(isNamed);
      if (fact)
        return { status: 'verified', matchedFactKey: fact.factKey, detail: 'It matches the verified fact.' };
      if (cities.has(value) || places.some((place) => namesPlace(place, value))) {
        return { status: 'verified', matchedFactKey: null, detail: 'The business is known to work there.' };
      }
      const unsure = doubtful.find(isNamed);
      if (unsure) return unconfirmedBy(unsure.factKey, claim);
      return { status: 'unverified', matchedFactKey: null, detail: 'No recorded job does either.' };
    },
    wordings: ({ extracted }) => [extracted],
    named: () => new Set(),
    subject: () => '',
  };
}
