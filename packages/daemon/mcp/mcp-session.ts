/*
 * Joins one transport and one server for as long as a session lasts. `begin` has to connect the
 * two before `answer` passes requests on, and `calls` holds what is still unanswered.
 */
import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { NodeStreamableHTTPServerTransport } from '@modelcontextprotocol/node';
import type { Server } from '@modelcontextprotocol/server';
import type { AgentCaller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { agentServer } from './agent-server.ts';
import type { Dispatch } from './call-tool.ts';
import { OpenCalls } from './open-calls.ts';

export interface SessionEvents {
  began(id: string, session: McpSession): void;
  ended(id: string): void;
}

/** What one agent and the service say to each other in the protocol's older versions, from the agent's greeting on. */
export class McpSession {
  readonly caller: AgentCaller;
  readonly calls = new OpenCalls();
  readonly #transport: NodeStreamableHTTPServerTransport;
  readonly #server: Server;

  constructor(
    service: ServiceContext,
    dispatch: Dispatch,
    caller: AgentCaller,
    { began, ended }: SessionEvents,
  ) {
    this.caller = caller;
    this.#transport = new NodeStreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      // The id exists only once the greeting has been handled, so the session reports itself here
      // and not in the constructor.
      onsessioninitialized: (id) => began(id, this),
    });
    this.#server = agentServer(service, dispatch, caller, this.calls);
    this.#server.onclose = () => {
      // Without an id `began` was not called either, so there is nothing to take back.
      if (this.#transport.sessionId) ended(this.#transport.sessionId);
    };
  }

  begin(): Promise<void> {
    return this.#server.connect(this.#transport);
  }

  answer(request: IncomingMessage, response: ServerResponse, message: unknown): Promise<void> {
    return this.#transport.handleRequest(request, response, message);
  }

  close(): Promise<void> {
    // Closing the server closes its transport too and runs `onclose` above, which reports the end.
    return this.#server.close();
  }
}
