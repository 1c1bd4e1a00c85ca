import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';

/** Tells of a claim that nothing backs, and which fact would if it is true. */
export function askToSave(key: string, words: string, doubt: string): string {
  const advice = `If it is true, save these words under the fact key “${key}”.`;
  return [`No verified fact backs “${words}”.`, doubt, advice].filter(Boolean).join(' ');
}

const ASKED = /^No verified fact backs “(.+?)”\. .*save these words under the fact key “([^”]+)”\.$/s;

/** The keys and words that an audit asks for. Its record has no field for them, so they are read from what it tells. */
export function factsAskedFor({ findings = [] }: Partial<ClaimAudit>): [key: string, words: string][] {
  return findings.flatMap(({ detail }) => {
    const [, words, key] = ASKED.exec(detail) ?? [];
    return words && key ? [[key, words]] : [];
  });
}
