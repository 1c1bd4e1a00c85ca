import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';

const SECRET_NAME = /(?:password|passphrase|secret|token|(?:api|private)_?key)$/i;

/** The same details without secrets. Each text is scrubbed by itself, so that the JSON around it stays whole. */
export function scrubbed(details: Record<string, unknown>): Record<string, unknown> {
  const text = JSON.stringify(details, (name, part) => {
    if (typeof part !== 'string') return part;
    return SECRET_NAME.test(name) ? '[redacted]' : scrubLogText(part);
  });
  return JSON.parse(text);
}
