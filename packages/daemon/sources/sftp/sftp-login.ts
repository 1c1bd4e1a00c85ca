import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { AuthMethod, ConnectConfig } from 'ssh2';
import { AppError } from '#shared/errors/app-error.ts';
import { knownKeys } from './known-hosts.ts';

export interface SftpServer {
  /** With its port, unless that is 22. */
  host: string;
  username: string;
  /** Null for the keys that `ssh` itself would take. */
  privateKeyPath: string | null;
  /** Where this computer's user keeps keys and known hosts. */
  sshDir: string;
}

const SYSTEM_KNOWN_HOSTS = '/etc/ssh/ssh_known_hosts';
const OWN_KEYS = ['id_ed25519', 'id_ecdsa', 'id_rsa'];
/** What a server may sign with, best first, and the kind of key that this takes. Older kinds are no proof any more. */
const SIGNATURES: Readonly<Record<string, string>> = {
  'ssh-ed25519': 'ssh-ed25519',
  'ecdsa-sha2-nistp256': 'ecdsa-sha2-nistp256',
  'ecdsa-sha2-nistp384': 'ecdsa-sha2-nistp384',
  'ecdsa-sha2-nistp521': 'ecdsa-sha2-nistp521',
  'rsa-sha2-512': 'ssh-rsa',
  'rsa-sha2-256': 'ssh-rsa',
};

/** What it takes to sign in to a server, found on this computer. Without its known key nothing is sent there. */
export async function sftpLogin({ host: typed, username, privateKeyPath, sshDir }: SftpServer) {
  const [, name, typedPort] = /^(.+?)(?::(\d+))?$/.exec(typed)!;
  const host = name!.replace(/^\[|\]$/g, '');
  const port = Number(typedPort ?? 22);
  const files = [join(sshDir, 'known_hosts'), join(sshDir, 'known_hosts2'), SYSTEM_KNOWN_HOSTS];
  const known = knownKeys(files, host, port);
  const signatures = Object.keys(SIGNATURES).filter((name) =>
    known.some(({ type }) => type === SIGNATURES[name]),
  );
  if (signatures.length === 0)
    throw unknownServer(typed, port === 22 ? '' : `-P ${port} `, `${username}@${host}`);
  return {
    host,
    port,
    username,
    algorithms: { serverHostKey: signatures },
    hostVerifier: (shown: Buffer) => known.some(({ key }) => key.equals(shown)),
    authHandler: privateKeyPath
      ? [{ type: 'publickey', username, key: await readKey(privateKeyPath) }]
      : await ownKeys(username, sshDir),
  } as ConnectConfig;
}

async function readKey(typed: string): Promise<Buffer> {
  const { utils } = (await import('ssh2')).default;
  const path = typed.replace(/^~(?=[/\\])/, homedir());
  let content: Buffer;
  try {
    content = readFileSync(path);
  } catch {
    throw new AppError(
      'not_found',
      'The private key file of the publish target cannot be read.',
      { reason: 'no_key_file' },
      'Save the target again with the path of its key.',
    );
  }
  const key = utils.parseKey(content);
  if (!(key instanceof Error) && key.isPrivateKey()) return content;
  throw new AppError(
    'invalid_input',
    'The private key file of the publish target holds no key that can be used without a passphrase.',
    { reason: 'key_unusable' },
    'Add the key to your SSH agent and save the target without a key file, or give a key of its own.',
  );
}

/** The agent comes first: it may hold keys whose files need a passphrase. */
async function ownKeys(username: string, sshDir: string): Promise<AuthMethod[]> {
  const { utils } = (await import('ssh2')).default;
  const agent =
    process.env.SSH_AUTH_SOCK ??
    (process.platform === 'win32' ? '\\\\.\\pipe\\openssh-ssh-agent' : undefined);
  const methods: (AuthMethod & { agent?: string; key?: Buffer })[] = agent
    ? [{ type: 'agent', username, agent }]
    : [];
  for (const name of OWN_KEYS) {
    try {
      const key = readFileSync(join(sshDir, name));
      if (!(utils.parseKey(key) instanceof Error)) methods.push({ type: 'publickey', username, key });
    } catch {
      // Few people have a key of every kind.
    }
  }
  if (methods.length > 0) return methods;
  throw new AppError(
    'unauthorized',
    'There is no key on this computer to sign in to the server with.',
    { reason: 'no_key' },
    'Save the publish target with the path of a private key.',
  );
}

function unknownServer(host: string, port: string, login: string): AppError {
  return new AppError(
    'unauthorized',
    `This computer does not know the key of ${host}, so nothing is sent there. Run “sftp ${port}${login}” once in a terminal, and compare the key it shows with what your host says.`,
    { reason: 'unknown_host' },
  );
}
