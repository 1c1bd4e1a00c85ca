import { keyToWords } from '#shared/key-to-words.ts';

/** "could not be reached (dns_failure)" for people */
export function nameFailures(detail: string): string {
  return detail.replace(/(?<=could not be reached \()[a-z_]+(?=[,)])/g, (code) =>
    code === 'dns_failure' ? 'DNS lookup failed' : keyToWords(code),
  );
}
