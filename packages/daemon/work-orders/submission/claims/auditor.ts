import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import type { Page } from './page.ts';
import type { Phrase } from './phrases.ts';
import type { Said } from './said.ts';

/** How claims of one kind are found on pages and held against what the facts say of that kind. */
export interface Auditor<Claim extends Said, Saved> {
  category: string;
  /** The key under which the owner is asked to save a fact, with a number where that is taken. */
  factKey: string;
  /** What facts say of this kind. */
  savedIn(facts: FactValues): Saved[];
  claimsIn(pages: readonly Page[], saved: readonly Saved[]): Claim[];
  judge(claim: Claim, saved: readonly Saved[]): Judgement;
  /** What a fact can say to mean the same, the shortest first. */
  wordings(claim: Claim): string[];
  /** What it is said of, in the same words where it is the same. */
  subject(claim: Claim): string;
  /** Whether a claim that is gone may be another one in new words. */
  mayBeReworded(gone: Claim, claim: Claim): boolean;
  /** Whether a claim speaks of what a fact does, where many things can have the same value. */
  speaksOf?(claim: Claim, saved: Saved): boolean;
  /** Whether the pages say a claim already, where it takes more to tell than its value and `mayBeReworded`. */
  isSaidAgain?(claim: Claim, stood: readonly Claim[]): boolean;
  /** Finds what was saved since the pages made a claim, where `judge` leaves it open whether it speaks of the same. */
  judgeOld?(claim: Claim, saved: readonly Saved[], beforeAndNow: readonly Claim[]): Judgement | undefined;
  /** Finds what a new claim has taken the place of on its pages, where its words don't tell. */
  judgeNew?(pages: PageClaims<Claim>): JudgeNew<Claim, Saved>;
}

export type JudgeNew<Claim, Saved> = (claim: Claim, saved: readonly Saved[]) => Judgement | undefined;

/** What pages say now and said before, and of that what their new texts take the place of. */
export interface PageClaims<Claim> {
  said: readonly Claim[];
  stood: readonly Claim[];
  replaced: readonly Claim[];
}

export interface Judgement extends Pick<Finding, 'status' | 'matchedFactKey' | 'detail'> {
  /** The fact that a claim contradicts, or whose value it has. */
  fact?: SavedFact | undefined;
}

export interface SavedFact {
  factKey: string;
  value: string;
  text: string;
  /** Where in the text its value stands, with what belongs to that. */
  phrase?: Phrase;
}

export type Finding = ClaimAudit['findings'][number];

export function backedBy(factKey: string): Judgement {
  return { status: 'verified', matchedFactKey: factKey, detail: 'It matches the verified fact.' };
}

/** Of a list of prices, only the contradicted one is told. */
export function contradictedBy(fact: SavedFact, said = fact.text): Judgement {
  const { factKey } = fact;
  const detail = `The verified fact says “${cutText(said, 200)}”.`;
  return { status: 'mismatch', matchedFactKey: factKey, detail, fact };
}

/** The detail is read behind “No verified fact backs …”. */
export function doubted(detail = ''): Judgement {
  return { status: 'unverified', matchedFactKey: null, detail };
}

/** A fact may have the value and still speak of something else. */
export function doubtedDespite(fact: SavedFact | undefined): Judgement {
  if (!fact) return doubted();
  const detail = `The verified fact “${fact.factKey}” has the same number, maybe for something else.`;
  return { ...doubted(detail), fact };
}

/** Only the owner can confirm what an agent has recorded, or written into the facts file. */
export function unconfirmedBy(factKey: string): Judgement {
  const detail = `Only the unconfirmed fact “${factKey}” says so.`;
  return { status: 'unverified', matchedFactKey: factKey, detail };
}

export function unbacked(claimed: string, { detail }: Judgement): string {
  return `No verified fact backs “${claimed}”. ${detail}`.trim();
}
