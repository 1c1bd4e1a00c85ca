import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { ensureRelaySecret, RELAY_PROOF_PATH, type RelayProof, relayHmac } from '#engine/mcp/relay-proof.ts';
import { nodeHttp } from '#engine/socket/node-http.ts';
import { authenticateBearer } from '#engine/storage/control/agent-profiles.ts';
import type { AgentCaller } from '../caller.ts';
import { tokenRevoked } from '../server/refusals.ts';
import type { ServiceContext } from '../service-context.ts';
import type { AgentConnections } from './agent-connections.ts';
import type { Dispatch } from './call-tool.ts';
import { refuse } from './refuse.ts';

const HOST = '127.0.0.1';
const PATH = '/mcp';
const TRY_AGAIN_MS = 15_000;

/** Where coding agents reach the service: from this computer only, each with a token of its own. */
export class McpEndpoint {
  readonly #context: () => ServiceContext;
  readonly #server: Server;
  /** Null before the first agent comes. */
  #agents: AgentConnections | null = null;
  #dispatch: Dispatch | null = null;
  #relaySecret = '';
  /** Gives up waiting for the port. */
  #takeBack = () => {};

  constructor(context: () => ServiceContext) {
    this.#context = context;
    this.#server = nodeHttp().createServer((request, response) => void this.#receive(request, response));
  }

  /** Null while nothing listens. */
  get address(): string | null {
    return this.#server.listening ? this.lastingAddress : null;
  }

  /** Where agents connect, as soon as the port is free. */
  get lastingAddress(): string {
    return `http://${HOST}:${this.#context().runtime.mcpPort}${PATH}`;
  }

  /**
   * A port that somebody else has doesn't stop the service: it works on without agents, says so, and takes the port
   * once it is free.
   */
  async listen(dispatch: Dispatch): Promise<void> {
    const { stores, runtime, log, clock, events } = this.#context();
    this.#dispatch = dispatch;
    this.#relaySecret = await ensureRelaySecret(stores.layout.root);
    const tried = Promise.withResolvers<void>();
    const listen = () => this.#server.listen({ host: HOST, port: runtime.mcpPort, exclusive: true });
    let isKnown = false;
    this.#server.on('error', (error) => {
      if (!isKnown) log.warn(`Agents cannot connect: ${error.message}`);
      isKnown = true;
      if (!this.#server.listening) this.#takeBack = clock.after(TRY_AGAIN_MS, listen);
      tried.resolve();
    });
    this.#server.on('listening', () => {
      // Where the window shows the address, it reads it again.
      if (isKnown) events.invalidate('policy');
      tried.resolve();
    });
    listen();
    await tried.promise;
  }

  /** Also cuts off what the token's agent is waiting for. */
  async endSessionsOf(profileId: string): Promise<void> {
    await this.#agents?.endAllOf(profileId, tokenRevoked());
  }

  async close(): Promise<void> {
    this.#takeBack();
    this.#server.close();
    await this.#agents?.close();
    this.#server.closeAllConnections();
  }

  async #receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      await this.#answer(request, response);
    } catch (error) {
      // Whoever hangs up while still speaking waits for no answer.
      if (request.errored) return;
      if ((error as { status?: unknown }).status === 413) {
        refuse(response, 413, 'This message is too long.');
        return;
      }
      this.#context().log.error('A request from an agent failed.', error);
      refuse(response, 500, 'The service could not answer this.');
    }
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!this.#isFromHere(request)) {
      refuse(response, 403, 'Only programs on this computer may connect, and no web page.');
      return;
    }
    const url = URL.parse(request.url ?? '', `http://${HOST}`);
    if (url?.pathname === RELAY_PROOF_PATH && request.method === 'GET') {
      this.#prove(url.searchParams.get('nonce') ?? '', response);
      return;
    }
    if (url?.pathname !== PATH) {
      refuse(response, 404, `Agents connect to ${PATH}.`);
      return;
    }
    if (!this.#admit(request, response)) return;
    // Loaded with the first agent: most of the time there is none, and what speaks the protocol takes memory.
    const { AgentConnections, readMessage } = await import('./agent-connections.ts');
    this.#agents ??= new AgentConnections(this.#context(), this.#dispatch!);
    const message = await readMessage(request);
    // A token can be revoked while its agent is still speaking.
    const caller = this.#admit(request, response);
    if (caller) await this.#agents.answer(request, response, caller, message);
  }

  /**
   * A web page can make a browser post here, even under a name of its own that leads to this computer. The browser
   * then says which page it was, or which name.
   */
  #isFromHere({ headers: { host, origin } }: IncomingMessage): boolean {
    const { mcpPort } = this.#context().runtime;
    const own = [`${HOST}:${mcpPort}`, `localhost:${mcpPort}`];
    const isOwnPage = own.some((address) => origin === `http://${address}`);
    return own.includes(host ?? '') && (origin === undefined || isOwnPage);
  }

  #prove(nonce: string, response: ServerResponse): void {
    if (!/^[0-9a-f]{64}$/.test(nonce)) {
      refuse(response, 400, 'The nonce is 64 hexadecimal characters.');
      return;
    }
    const ts = Date.now();
    const proof: RelayProof = { nonce, ts, hmac: relayHmac(this.#relaySecret, nonce, ts) };
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify(proof));
  }

  /** Asked with every request, so that a revoked token ends at once. */
  #admit(request: IncomingMessage, response: ServerResponse): AgentCaller | null {
    const caller = this.#callerOf(request);
    if (caller) return caller;
    response.setHeader('WWW-Authenticate', 'Bearer');
    refuse(
      response,
      401,
      'This needs an agent token that is not revoked. The owner creates one in Settings.',
    );
    return null;
  }

  #callerOf({ headers: { authorization = '' } }: IncomingMessage): AgentCaller | null {
    const [, token = ''] = /^Bearer +(\S+)$/i.exec(authorization) ?? [];
    const actor = authenticateBearer(this.#context().stores.control, token);
    if (actor?.kind !== 'profile') return null;
    return { role: 'profile', profileId: actor.actorId, name: actor.name, grants: actor.grants };
  }
}
