import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { ensureRelaySecret, RELAY_PROOF_PATH, type RelayProof, relayHmac } from '#engine/mcp/relay-proof.ts';
import { nodeHttp } from '#engine/socket/node-http.ts';
import { authenticateBearer } from '#engine/storage/control/agent-profiles.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { AgentCaller } from '../caller.ts';
import { tokenRevoked } from '../server/refusals.ts';
import type { ServiceContext } from '../service-context.ts';
import type { Dispatch } from './call-tool.ts';
import type { McpSession } from './mcp-session.ts';

const HOST = '127.0.0.1';
const PATH = '/mcp';
/** Of one token. Most clients never say goodbye, and one whose session was ended begins a new one by itself. */
const MOST_SESSIONS = 50;
const TRY_AGAIN_MS = 15_000;
/** How long a stopping service goes on with what agents asked of it. */
const LAST_ANSWERS_MS = 5_000;

/** Where coding agents reach the service: from this computer only, each with a token of its own. */
export class McpEndpoint {
  readonly #context: () => ServiceContext;
  readonly #server: Server;
  /** By id, the one used longest ago first. */
  readonly #sessions = new Map<string, McpSession>();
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
    const sessions = [...this.#sessions.values()].filter(({ caller }) => caller.profileId === profileId);
    await Promise.all(sessions.map((session) => session.refuse(tokenRevoked())));
  }

  async close(): Promise<void> {
    this.#takeBack();
    this.#server.close();
    const sessions = [...this.#sessions.values()];
    const timeUp = new Promise((resolve) => setTimeout(resolve, LAST_ANSWERS_MS).unref());
    await Promise.race([Promise.all(sessions.map((session) => session.idle())), timeUp]);
    await Promise.all(sessions.map((session) => session.close()));
    this.#server.closeAllConnections();
  }

  async #receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      await this.#answer(request, response);
    } catch (error) {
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
    const caller = this.#callerOf(request);
    if (!caller) {
      response.setHeader('WWW-Authenticate', 'Bearer');
      refuse(
        response,
        401,
        'This needs an agent token that is not revoked. The owner creates one in Settings.',
      );
      return;
    }
    const session = await this.#sessionOf(request, caller);
    if (session) await session.answer(request, response);
    else refuse(response, 404, 'This session has ended. Begin a new one.');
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
  #callerOf({ headers: { authorization = '' } }: IncomingMessage): AgentCaller | null {
    const [, token = ''] = /^Bearer +(\S+)$/i.exec(authorization) ?? [];
    const actor = authenticateBearer(this.#context().stores.control, token);
    if (actor?.kind !== 'profile') return null;
    return { role: 'profile', profileId: actor.actorId, name: actor.name, grants: actor.grants };
  }

  /** Null for a session that has ended, or is another agent's. */
  async #sessionOf({ headers }: IncomingMessage, caller: AgentCaller): Promise<McpSession | null> {
    const id = headers['mcp-session-id'];
    if (typeof id === 'string') {
      const session = this.#sessions.get(id);
      if (session?.caller.profileId !== caller.profileId) return null;
      this.#sessions.delete(id);
      this.#sessions.set(id, session);
      return session;
    }
    // Loaded with the first agent: most of the time there is none, and what speaks the protocol takes memory.
    const { McpSession } = await import('./mcp-session.ts');
    const opened = new McpSession(this.#context(), caller, this.#dispatch!, {
      began: (begun, session) => this.#keep(begun, session),
      ended: (ended) => this.#sessions.delete(ended),
    });
    await opened.begin();
    return opened;
  }

  #keep(id: string, session: McpSession): void {
    this.#sessions.set(id, session);
    const own = [...this.#sessions.values()].filter(
      ({ caller }) => caller.profileId === session.caller.profileId,
    );
    if (own.length <= MOST_SESSIONS) return;
    const ended = own.find(({ isIdle }) => isIdle) ?? own[0]!;
    void ended.refuse(new AppError('busy', 'Too many sessions were begun with this agent token.'));
  }
}

/** In the form in which the protocol's clients look for a reason. */
function refuse(response: ServerResponse, status: number, message: string): void {
  if (response.headersSent) {
    response.end();
    return;
  }
  response
    .writeHead(status, { 'Content-Type': 'application/json' })
    .end(JSON.stringify({ jsonrpc: '2.0', error: { code: -32_000, message }, id: null }));
}
