import type { SFTPWrapper } from 'ssh2';
import { AppError } from '#shared/errors/app-error.ts';
import { HttpFailure, toHttpFailure } from '../http/http-failure.ts';
import { type SftpServer, sftpLogin } from './sftp-login.ts';

const SIGN_IN_WITHIN_MS = 30_000;
const NO_SUCH_FILE = 2;
const PERMISSION_DENIED = 3;
/** Whatever else went wrong with a file */
const FAILURE = 4;

/** Puts a file into a folder of a server. Nobody sees a part of it: it gets its name once it is whole. */
export async function putFile(
  server: SftpServer,
  folder: string,
  name: string,
  content: Buffer,
): Promise<void> {
  await onServer(server, async (sftp) => {
    const partial = partialPath(folder, name);
    try {
      await done((end) => sftp.writeFile(partial, content, { mode: 0o644 }, end));
      // The server's own rules may have kept it from the web server. Some servers have no such rights to give.
      await done((end) => sftp.chmod(partial, 0o644, end)).catch(() => {});
      await done((end) => sftp.rename(partial, pathIn(folder, name), end));
    } catch (error) {
      // The whole report may be in it, and the folder is public.
      await done((end) => sftp.unlink(partial, end)).catch(() => {});
      throw error;
    }
  });
}

/** Deletes a file and what an upload that was cut short left of it, if there is either. */
export async function deleteFile(server: SftpServer, folder: string, name: string): Promise<void> {
  await onServer(server, async (sftp) => {
    for (const path of [pathIn(folder, name), partialPath(folder, name)]) {
      await done((end) => sftp.unlink(path, end)).catch((error) => {
        if (error.code !== NO_SUCH_FILE) throw error;
      });
    }
  });
}

function pathIn(folder: string, name: string): string {
  return `${folder.replace(/\/+$/, '')}/${name}`;
}

function partialPath(folder: string, name: string): string {
  return pathIn(folder, `.${name}.part`);
}

/** Signs in, works with the server's files, and signs out. No command is ever run there. */
async function onServer(server: SftpServer, work: (sftp: SFTPWrapper) => Promise<void>): Promise<void> {
  const login = await sftpLogin(server);
  const { Client } = (await import('ssh2')).default;
  const client = new Client();
  const lost = Promise.withResolvers<never>();
  // Told by whoever waits for the server at that time; afterwards by nobody.
  lost.promise.catch(() => {});
  client.on('error', (error) => {
    // Without an agent, or one that ended, the other keys are tried.
    if ((error as SshError).level !== 'agent') lost.reject(error);
  });
  client.on('close', () => lost.reject(new Error('The connection was closed.')));
  try {
    const ready = new Promise<void>((resolve) => client.on('ready', resolve));
    client.connect({
      ...login,
      readyTimeout: SIGN_IN_WITHIN_MS,
      keepaliveInterval: 10_000,
      keepaliveCountMax: 3,
    });
    await Promise.race([ready, lost.promise]);
    const sftp = await Promise.race([
      new Promise<SFTPWrapper>((resolve, reject) =>
        client.sftp((error, opened) => (error ? reject(error) : resolve(opened))),
      ),
      lost.promise,
    ]);
    await Promise.race([work(sftp), lost.promise]);
  } catch (error) {
    throw failureOf(error as SshError, server);
  } finally {
    client.end();
  }
}

function done(begin: (end: (error?: Error | null) => void) => void): Promise<void> {
  return new Promise((resolve, reject) => begin((error) => (error ? reject(error) : resolve())));
}

type SshError = Error & { level?: string; code?: string | number };

function failureOf(error: SshError, { host, username }: SftpServer): unknown {
  const { level, code, message } = error;
  if (level === 'handshake' && /host/i.test(message)) {
    return new AppError(
      'unauthorized',
      `${host} did not show the key that this computer knows it by, so nothing was sent there.`,
      { reason: 'host_key_changed' },
      'Somebody may be in between. Ask your host whether the server has a new key.',
    );
  }
  if (level === 'client-authentication') {
    return new AppError(
      'unauthorized',
      `${host} did not let ${username} in.`,
      { reason: 'sign_in_refused' },
      'Check the user name and the key of the publish target.',
    );
  }
  if (code === NO_SUCH_FILE || code === PERMISSION_DENIED) {
    const what = code === NO_SUCH_FILE ? 'has no such folder.' : 'does not let this user write there.';
    const next = 'Check the folder of the publish target.';
    return new AppError('not_found', `${host} ${what}`, { reason: 'folder' }, next);
  }
  if (code === FAILURE) {
    return new AppError(
      'provider_unavailable',
      `${host} could not change the folder of the publish target, and did not say why.`,
      { reason: 'server_failure' },
      'See whether its disk is full, and try again.',
    );
  }
  if (level === 'client-timeout') return new HttpFailure('timeout', host);
  return typeof code === 'string' ? toHttpFailure(error, host) : new HttpFailure('network_error', host);
}
