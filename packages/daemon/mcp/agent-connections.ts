import type { IncomingMessage, ServerResponse } from 'node:http';
import { type NodeIncomingMessageLike, toWebRequest } from '@modelcontextprotocol/node';
import { isLegacyRequest } from '@modelcontextprotocol/server';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import type { AgentCaller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import type { Dispatch } from './call-tool.ts';
import { McpRequests } from './mcp-requests.ts';
import { McpSession } from './mcp-session.ts';
import { refuse } from './refuse.ts';

/** One token's sessions. Most clients never say goodbye, and one whose session was ended begins a new one by itself. */
const MOST_SESSIONS = 50;
/** How long a stopping service goes on with what agents asked of it. */
const LAST_ANSWERS_MS = 5_000;

/** What an agent sent, and whether it speaks one of the protocol's older versions, which have sessions. */
export interface AgentMessage {
  body: unknown;
  isOfSession: boolean;
}

/** All that agents and the service say to each other. */
export class AgentConnections {
  readonly #service: ServiceContext;
  readonly #dispatch: Dispatch;
  /** Sessions by id, the one used longest ago first. */
  readonly #sessions = new Map<string, McpSession>();
  /** Requests by token. */
  readonly #requests = new Map<string, McpRequests>();

  constructor(service: ServiceContext, dispatch: Dispatch) {
    this.#service = service;
    this.#dispatch = dispatch;
  }

  async answer(
    request: IncomingMessage,
    response: ServerResponse,
    caller: AgentCaller,
    { body, isOfSession }: AgentMessage,
  ): Promise<void> {
    if (request.method !== 'POST' && !request.headers['mcp-session-id']) {
      response.setHeader('Allow', 'POST');
      refuse(response, 405, 'Without a session, only POST is answered.');
      return;
    }
    const connection = isOfSession
      ? await this.#sessionOf(request.headers['mcp-session-id'], caller)
      : this.#requests.getOrInsertComputed(
          caller.profileId,
          () => new McpRequests(this.#service, this.#dispatch, caller),
        );
    if (connection) await connection.answer(request, response, body);
    else refuse(response, 404, 'This session has ended. Begin a new one.');
  }

  /** Whoever waits for an answer is told why there won't be one. */
  async endAllOf(profileId: string, refusal: AppError): Promise<void> {
    const sessions = [...this.#sessions.values()].filter(({ caller }) => caller.profileId === profileId);
    const requests = this.#requests.get(profileId);
    this.#requests.delete(profileId);
    await Promise.all([...sessions, ...(requests ? [requests] : [])].map((each) => end(each, refusal)));
  }

  async close(): Promise<void> {
    const all = [...this.#sessions.values(), ...this.#requests.values()];
    const timeUp = new Promise((resolve) => setTimeout(resolve, LAST_ANSWERS_MS).unref());
    await Promise.race([Promise.all(all.map(({ calls }) => calls.settled())), timeUp]);
    await Promise.all(all.map((each) => each.close()));
  }

  /** Null for a session that has ended, or is another agent's. */
  async #sessionOf(id: string | string[] | undefined, caller: AgentCaller): Promise<McpSession | null> {
    if (typeof id === 'string') {
      const session = this.#sessions.get(id);
      if (session?.caller.profileId !== caller.profileId) return null;
      this.#sessions.delete(id);
      this.#sessions.set(id, session);
      return session;
    }
    const opened = new McpSession(this.#service, this.#dispatch, caller, {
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
    const ended = own.find(({ calls }) => calls.areNone) ?? own[0]!;
    void end(ended, new AppError('busy', 'Too many sessions were begun with this agent token.'));
  }
}

export async function readMessage(request: IncomingMessage): Promise<AgentMessage> {
  const asked = await toWebRequest(request as NodeIncomingMessageLike);
  const isOfSession = await isLegacyRequest(asked);
  if (asked.method !== 'POST') return { body: undefined, isOfSession };
  const text = await asked.text();
  // What is no JSON is refused as such by whoever gets it.
  return { body: parseJson(text) ?? text, isOfSession };
}

async function end(connection: McpSession | McpRequests, refusal: AppError): Promise<void> {
  await connection.calls.refuse(refusal);
  await connection.close();
}
