import { cutText } from '#shared/cut-text.ts';
import { LONGEST_FACT } from '#shared/longest-fact.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { type Auditor, type Judgement, unbacked } from './auditor.ts';
import type { Grounds } from './grounds.ts';
import type { Said } from './said.ts';

/** A text that the owner can save as a fact. */
export type Answer = readonly [key: string, words: string];

/** What the owner can save, so that the facts back what a work says. */
export class Answers<Claim extends Said, Saved extends { factKey: string }> {
  /** The facts as they are once all of it is saved. */
  readonly facts: FactValues;
  /** The key of the one that then backs each claim. */
  readonly keys = new Map<Claim, string>();
  /** New facts that other orders ask for already. Nobody should have to save them under two keys. */
  readonly asked: readonly Answer[];
  readonly #auditor: Auditor<Claim, Saved>;
  /** What stands under other keys, or is to. */
  readonly #taken: FactValues;
  #saved: readonly Saved[];

  constructor(auditor: Auditor<Claim, Saved>, { facts, unconfirmed, asked = {} }: Grounds) {
    this.#auditor = auditor;
    this.facts = { ...facts };
    this.#taken = { ...asked, ...facts, ...unconfirmed };
    this.#saved = auditor.savedIn(facts);
    this.asked = Object.entries(asked).flatMap(([key, words]): Answer[] => {
      const isNew = !(key in facts) && key.replace(/_\d+$/, '') === auditor.factKey;
      return isNew && typeof words === 'string' ? [[key, words]] : [];
    });
  }

  /** Judges a claim as it will be once all of it is saved. */
  judge(claim: Claim): Judgement {
    return this.#auditor.judge(claim, this.#saved);
  }

  /** Takes the first answer that backs a claim. Each is tried out, since the same rule will judge what the owner saves. */
  take(
    claim: Claim,
    answers: readonly Answer[],
    isRight: (saved: readonly Saved[]) => boolean = () => true,
  ): boolean {
    const { judge, savedIn } = this.#auditor;
    return answers.filter(fits).some(([key, words]) => {
      const others = this.#saved.filter(({ factKey }) => factKey !== key);
      const saved = [...others, ...savedIn({ [key]: words })];
      const isBacked = (each: Claim) => judge(each, saved).status === 'verified';
      if (![claim, ...this.keys.keys()].every(isBacked) || !isRight(saved)) return false;
      this.#saved = saved;
      this.facts[key] = words;
      this.keys.set(claim, key);
      return true;
    });
  }

  /** The new facts among them. */
  added(): Answer[] {
    const keys = new Set(this.keys.values());
    return Array.from(keys, (key) => [key, String(this.facts[key])] as const).filter(
      ([key]) => !(key in this.#taken),
    );
  }

  /** Saving a fact replaces the one with its key. Who has "Phone" and is asked to save "phone" would type over that. */
  freeKey(): string {
    const { factKey } = this.#auditor;
    const taken = new Set(Object.keys({ ...this.#taken, ...this.facts }).map((key) => key.toLowerCase()));
    let key = factKey;
    for (let count = 2; taken.has(key); count += 1) key = `${factKey}_${count}`;
    return key;
  }

  /** What the owner reads of a new claim. Without an answer, the work has to change. */
  question(claim: Claim, judgement: Judgement): string {
    const key = this.keys.get(claim);
    if (key === undefined) {
      const claimed = cutText(this.#auditor.wordings(claim)[0]!, 120);
      return `${unbacked(claimed, judgement)} Have it put in other words, or taken out.`;
    }
    return `${unbacked(String(this.facts[key]), judgement)} If it is true, save these words under the fact key “${key}”.`;
  }

  /** “If both are right, save this under the fact key …” */
  toSave(when: string, key: string): string {
    return `If ${when} right, save this under the fact key “${key}”: “${this.facts[key]}”.`;
  }

  /** All that is asked for. */
  factsToSave(): Record<string, string> {
    return Object.fromEntries(Array.from(this.keys.values(), (key) => [key, String(this.facts[key])]));
  }
}

/** Settings has one line for a fact. */
export function fits([, words]: Answer): boolean {
  return words.length <= LONGEST_FACT && !words.includes('\n');
}

/** What an agent has recorded, or written into the facts file. */
export function recorded(key: string | null, { facts, unconfirmed }: Grounds): Answer[] {
  const value = key === null ? null : { ...facts, ...unconfirmed }[key];
  return typeof value === 'string' ? [[key!, value.replaceAll(/[“”]/g, '')]] : [];
}
