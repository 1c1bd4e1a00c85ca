import { existsSync, lstatSync } from 'node:fs';
import { createServer, type Server, type Socket } from 'node:net';
import { selectSocketAccessControl } from '#engine/socket/access-control.ts';
import { answerHandshake } from '#engine/socket/handshake.ts';
import { assertHasSs } from '#engine/socket/linux-peer.ts';
import { assertSocketPermissions, currentPosixUid } from '#engine/socket/socket-permissions.ts';
import type { DaemonEvent } from '#shared/daemon-event.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { ServiceLog } from '../log/service-log.ts';
import { Connection } from './connection.ts';
import { clearSocketPath, prepareSocketFolder, sparingOthers } from './socket-place.ts';

export interface SocketServerOptions {
  socketPath: string;
  /** Guards the pipe on Windows, where anybody could connect. */
  key: Buffer;
  answer: (method: string, params: unknown) => Promise<unknown>;
  log: ServiceLog;
}

/** How long a stopping service goes on answering what it was asked. */
const LAST_ANSWERS_MS = 5000;

/** Listens on the service's socket. Whoever passes the check is the owner. */
export class SocketServer {
  readonly #options: SocketServerOptions;
  readonly #access;
  readonly #server: Server;
  readonly #connections = new Set<Connection>();
  /** The number of the socket's file; null while there is none, as always on Windows. */
  #socketFile: number | null = null;

  constructor(options: SocketServerOptions) {
    this.#options = options;
    this.#access = selectSocketAccessControl(process.platform, options.socketPath);
    this.#server = createServer({ pauseOnConnect: true }, (socket) => void this.#accept(socket));
  }

  async listen(): Promise<void> {
    const { socketPath } = this.#options;
    const uid = currentPosixUid();
    if (uid === null) return this.#listenOn(socketPath);
    if (process.platform === 'linux') await assertHasSs();
    await clearSocketPath(socketPath);
    const mask = process.umask(0o177);
    const listening = this.#listenOn(socketPath);
    process.umask(mask);
    await listening;
    this.#socketFile = lstatSync(socketPath).ino;
    assertSocketPermissions(socketPath, uid);
  }

  /** Whether another program deleted the socket. No new client finds the service then. */
  isLost(): boolean {
    return this.#socketFile !== null && !existsSync(this.#options.socketPath);
  }

  /** Makes a lost socket anew. Whoever is connected stays so. */
  async putBack(): Promise<void> {
    if (!this.isLost()) return;
    prepareSocketFolder(this.#options.socketPath);
    this.#server.close();
    await this.listen();
  }

  tell(event: DaemonEvent): void {
    for (const connection of this.#connections) connection.send({ type: 'event', event });
  }

  /** Takes no further clients. To them the service has ended, so that another may take its place. */
  stopListening(): void {
    const socketFile = this.#socketFile;
    this.#socketFile = null;
    if (!this.#server.listening) return;
    sparingOthers(this.#options.socketPath, socketFile, () => this.#server.close());
  }

  async close(): Promise<void> {
    this.stopListening();
    await Promise.all([...this.#connections].map((connection) => connection.close(LAST_ANSWERS_MS)));
  }

  #listenOn(socketPath: string): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#server.removeAllListeners('error').once('error', reject);
      this.#server.listen(socketPath, () => {
        this.#server.off('error', reject);
        this.#server.on('error', (error) => this.#options.log.error('The socket failed.', error));
        resolve();
      });
    });
  }

  /** A connection that fails the check is closed without a word. */
  async #accept(socket: Socket): Promise<void> {
    socket.on('error', () => socket.destroy());
    try {
      if (this.#access.handshake) await answerHandshake(socket, this.#options.key);
      else await this.#access.peerVerifier.verify(socket, currentPosixUid()!);
    } catch (error) {
      socket.destroy();
      this.#options.log.warn(`Refused a connection: ${plainErrorMessage(error)}`);
      return;
    }
    if (!this.#server.listening) {
      socket.destroy();
      return;
    }
    const connection = new Connection(socket, this.#options.answer);
    this.#connections.add(connection);
    socket.on('close', () => this.#connections.delete(connection));
  }
}
