import type { EvidenceChunk } from '#shared/daemon-registry/outputs/evidence.ts';

type Stripped = EvidenceChunk['stripped'];

/**
 * Characters that a person doesn't see and a program may read, by class. Each class has what the ones before it leave.
 * Tabs and line breaks stay.
 */
const HIDDEN: readonly (readonly [keyof Stripped, RegExp])[] = [
  ['tag', /[\u{E0000}-\u{E007F}]/gu],
  ['bidi', /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/gu],
  ['zero_width', /[\u200B-\u200D\u2060\uFEFF]/gu],
  ['other_cf', /\p{Cf}/gu],
  ['control', /(?![\t\n\r])\p{Cc}/gu],
];

/** A text without its hidden characters, and how many of each class there were. */
export function visibleText(text: string): { text: string; stripped: Stripped } {
  const stripped: Stripped = { tag: 0, bidi: 0, zero_width: 0, other_cf: 0, control: 0 };
  let visible = text;
  for (const [name, characters] of HIDDEN) {
    visible = visible.replace(characters, () => {
      stripped[name] += 1;
      return '';
    });
  }
  return { text: visible, stripped };
}
