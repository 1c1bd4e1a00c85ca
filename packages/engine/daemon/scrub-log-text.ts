import { withoutUserPaths } from '#shared/errors/user-paths.ts';

/** Applied in this order, each to every occurrence. */
export const SECRET_PATTERNS: readonly (readonly [pattern: RegExp, replacement: string])[] = [
  // Owner and agent tokens
  [/\bdml_[op]_[\w-]{6,}/g, 'dml_[redacted]'],
  [/\b(bearer)\s+[\w.~+/=-]{8,}/gi, '$1 [redacted]'],
  // The mixed letters tell credentials in Base64 from "basic" in a sentence.
  [/\b([Bb]asic|BASIC)\s+(?=.[a-z]*[A-Z\d=])[\w+/-]{8,}=*/g, '$1 [redacted]'],
  // Google's access and refresh tokens
  [/\bya29\.[\w.-]+/g, 'ya29.[redacted]'],
  [/\b1\/\/[\w.-]{20,}/g, '[redacted-refresh-token]'],
  // Google's API keys
  [/\bAIza[\w-]{16,}/g, 'AIza[redacted]'],
  // A secret after its name: all between its quotation marks, which may be escaped, or a single word without them.
  [
    /((?:password|passphrase|secret|token|(?:api|private)[_-]?key)\\*["'`]?\s*[:=]\s*)(?:(\\*["'`])(?:(?!(?<!\\)\2).){4,}|(?!\\*["'`])[^"&\s,}]{4,})/gi,
    '$1$2[redacted]',
  ],
  // Passwords in addresses
  [/(\/\/[^/\s:@]+):[^/\s@]+@/g, '$1:[redacted]@'],
];

/** Text from a log as a person may see or copy it: without secrets, and with the home folder written as "~". */
export function scrubLogText(text: string): string {
  return SECRET_PATTERNS.reduce(
    (scrubbed, [pattern, replacement]) => scrubbed.replace(pattern, replacement),
    withoutUserPaths(text),
  );
}
