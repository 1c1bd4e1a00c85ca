import { createInterface } from 'node:readline/promises';
import { Writable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { AppError } from '#shared/errors/app-error.ts';

/** Asks for a secret without showing it, or takes what is piped in. As an argument, others could read it. */
export async function readSecret(name: string): Promise<string> {
  const secret = await (process.stdin.isTTY ? askFor(name) : text(process.stdin));
  if (secret.trim() !== '') return secret;
  throw new AppError('invalid_input', `${name}: nothing was given.`);
}

async function askFor(name: string): Promise<string> {
  process.stderr.write(`${name}: `);
  const unseen = new Writable({ write: (_chunk, _encoding, done) => done() });
  const terminal = createInterface({ input: process.stdin, output: unseen, terminal: true });
  terminal.on('SIGINT', () => process.exit(130));
  try {
    return await terminal.question('');
  } finally {
    terminal.close();
    process.stderr.write('\n');
  }
}
