import { setImmediate } from 'node:timers/promises';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { CLAIM_KINDS, type ClaimKind, placeOf } from './claim-kinds.ts';

/** What a change says that wasn't said before, and what it took away. */
export interface ChangedText {
  added: string;
  removed: string;
}

export interface Grounds {
  facts: FactValues;
  /** Where the business is known to work, as far as other records tell. */
  places: readonly string[];
}

type Finding = ClaimAudit['findings'][number];

/** More than anybody reads. The audit has failed long before. */
const MOST_DOUBTS = 200;

/** Holds every business claim of a change against the facts that stand for it. */
export async function auditClaims(texts: readonly ChangedText[], grounds: Grounds): Promise<ClaimAudit> {
  const findings = new Map<string, Finding>();
  let doubts = 0;
  for (const { added, removed } of texts) {
    for (const kind of CLAIM_KINDS) {
      // A change can be long, and others want to be answered in the meantime.
      await setImmediate();
      const before = new Set(claimsIn(kind, removed).map(({ value }) => value));
      for (const { extracted, value, line } of claimsIn(kind, added)) {
        const key = `${kind.category} ${value}`;
        if (findings.has(key) || doubts >= MOST_DOUBTS) continue;
        const judged = judge(kind, value, line, grounds);
        // What the page said already isn't the change's own claim, unless it is known to be wrong.
        if (before.has(value) && judged.status === 'unverified') continue;
        if (judged.status !== 'verified') doubts += 1;
        findings.set(key, { category: kind.category, extracted, ...judged });
      }
    }
  }
  const all = [...findings.values()];
  const count = (status: Finding['status']) => all.filter((finding) => finding.status === status).length;
  const verifiedCount = count('verified');
  return {
    passed: verifiedCount === all.length,
    verifiedCount,
    unverifiedCount: count('unverified'),
    findings: all.sort((a, b) => Number(a.status === 'verified') - Number(b.status === 'verified')),
  };
}

/** Also across tags and hard blanks, which a reader doesn't see. */
function claimsIn(kind: ClaimKind, text: string) {
  const plain = plainText(text).replaceAll(/[\u00AD\u200B-\u200D\u2060\uFEFF]/g, '');
  const seen = plain
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&ndash;', '-')
    .replaceAll(/&#(?:x([\da-f]{1,5})|(\d{1,6}));/gi, (_, hex, decimal) => character(hex, decimal))
    .replaceAll(/<[^<>]*>/g, '');
  return [...kind.find(plain), ...(seen === plain ? [] : kind.find(seen))];
}

/** One that is written as its number. */
function character(hex: string | undefined, decimal: string): string {
  return plainText(String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(decimal)));
}

/** Numbers are often set with hyphens that don't break, or with longer dashes. */
function plainText(text: string): string {
  return text.normalize('NFKC').replaceAll(/[\u2010-\u2015\u2212]/g, '-');
}

function judge(
  kind: ClaimKind,
  value: string,
  line: string,
  { facts, places }: Grounds,
): Pick<Finding, 'status' | 'matchedFactKey' | 'detail'> {
  const keys = Object.keys(facts);
  const match = keys.find((key) => states(kind, key, facts[key], value));
  if (match) return { status: 'verified', matchedFactKey: match, detail: 'It matches the verified fact.' };
  if (kind.category === 'suburb' && places.some((place) => isSamePlace(place, value))) {
    return { status: 'verified', matchedFactKey: null, detail: 'The business is known to work there.' };
  }
  const ruling = keys.find((key) => kind.rules(key, line) && textOf(facts[key]) !== '');
  if (ruling) {
    const detail = `The verified fact says “${textOf(facts[ruling]).slice(0, 200)}”.`;
    return { status: 'mismatch', matchedFactKey: ruling, detail };
  }
  return { status: 'unverified', matchedFactKey: null, detail: 'No verified fact says so.' };
}

function states(kind: ClaimKind, key: string, fact: unknown, value: string): boolean {
  const text = textOf(fact);
  if (kind.category === 'suburb') return textsIn(fact).some((each) => isSamePlace(each, value));
  // A fact may be the bare number, with what it is in its key.
  const written = [
    text,
    `${key.replaceAll('_', ' ')}: ${text}`,
    `${text} ${key.replaceAll('_', ' ')}`,
    `$${text}`,
  ];
  return written.some((each) => kind.find(each).some((stated) => stated.value === value));
}

function isSamePlace(known: string, claimed: string): boolean {
  return ` ${placeOf(known)} `.includes(` ${claimed} `);
}

export function textsIn(value: unknown): string[] {
  if (value === null || typeof value !== 'object') return value === null ? [] : [String(value)];
  return Object.values(value).flatMap(textsIn);
}

function textOf(value: unknown): string {
  return textsIn(value).join(', ');
}
