import { createHmac } from 'node:crypto';
import { readFileSync } from 'node:fs';

export interface KnownKey {
  /** Such as "ssh-ed25519" */
  type: string;
  key: Buffer;
}

/**
 * The keys that this computer's user trusts for a server, as the `ssh` program has noted them. A key that was revoked
 * for the server, or for everybody, is not among them.
 */
export function knownKeys(files: readonly string[], host: string, port: number): KnownKey[] {
  const name = host.toLowerCase();
  const names = port === 22 ? [name] : [`[${name}]:${port}`, name];
  const entries = files
    .flatMap(readEntries)
    .filter(({ hosts }) => names.some((each) => isMeant(hosts, each)));
  const revoked = entries.filter(({ marker }) => marker === '@revoked');
  return entries.filter(
    ({ marker, key }) => marker === null && !revoked.some((entry) => entry.key.equals(key)),
  );
}

interface Entry extends KnownKey {
  marker: string | null;
  hosts: string;
}

function readEntries(file: string): Entry[] {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    // Most computers lack some of these files.
    return [];
  }
  return text.split('\n').flatMap((line) => {
    const read = /^\s*(?:(@\S+)\s+)?([^\s#@]\S*)\s+(\S+)\s+([\w+/]+=*)/.exec(line);
    if (!read) return [];
    const [, marker = null, hosts, type, key] = read;
    return [{ marker, hosts: hosts!, type: type!, key: Buffer.from(key!, 'base64') }];
  });
}

/** The names of an entry are a digest of one, or a list of patterns of which none may exclude the server. */
function isMeant(hosts: string, name: string): boolean {
  const hashed = /^\|1\|([^|]+)\|(.+)$/.exec(hosts);
  if (hashed) {
    const salt = Buffer.from(hashed[1]!, 'base64');
    return createHmac('sha1', salt).update(name).digest('base64') === hashed[2];
  }
  const patterns = hosts.toLowerCase().split(',');
  const fits = (pattern: string) => asExpression(pattern).test(name);
  const excluded = patterns.filter((pattern) => pattern.startsWith('!')).map((pattern) => pattern.slice(1));
  return patterns.some(fits) && !excluded.some(fits);
}

function asExpression(pattern: string): RegExp {
  const escaped = pattern.replace(/[\\^$+.()|[\]{}]/g, '\\$&');
  return new RegExp(`^${escaped.replaceAll('*', '.*').replaceAll('?', '.')}$`);
}
