/*
 * Ties one agent's token to a handler of the protocol library, which builds its servers through
 * `agentServer`. All of them enter their calls in the same `calls`, so open ones can be refused
 * together.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { type NodeIncomingMessageLike, toNodeHandler } from '@modelcontextprotocol/node';
import { createMcpHandler, type McpHttpHandler } from '@modelcontextprotocol/server';
import type { AgentCaller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { agentServer } from './agent-server.ts';
import type { Dispatch } from './call-tool.ts';
import { OpenCalls } from './open-calls.ts';

/** What one agent asks for in the protocol's current version, in which each request stands by itself. */
export class McpRequests {
  readonly calls = new OpenCalls();
  readonly #handler: McpHttpHandler;

  constructor(service: ServiceContext, dispatch: Dispatch, caller: AgentCaller) {
    const server = () => agentServer(service, dispatch, caller, this.calls);
    // Messages in the older versions are turned away here; McpSession speaks those.
    this.#handler = createMcpHandler(server, { legacy: 'reject' });
  }

  answer(request: IncomingMessage, response: ServerResponse, message: unknown): Promise<void> {
    // The body has been read from the request already and can't be read twice, so the parsed
    // message is handed along.
    return toNodeHandler(this.#handler)(request as NodeIncomingMessageLike, response, message);
  }

  close(): Promise<void> {
    return this.#handler.close();
  }
}
