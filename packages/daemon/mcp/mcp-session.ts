import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { setImmediate } from 'node:timers/promises';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  CallToolRequestSchema,
  type CallToolResult,
  ListResourcesRequestSchema,
  ListToolsRequestSchema,
  ReadResourceRequestSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { SERVER_INSTRUCTIONS } from '#engine/mcp/server-instructions.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import type { AgentCaller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { callTool, type Dispatch, failure } from './call-tool.ts';
import { describeTools } from './describe-tools.ts';
import { listResources, readResource } from './resources.ts';

export interface SessionEvents {
  began(id: string, session: McpSession): void;
  ended(id: string): void;
}

/** What one agent and the service say to each other, from the agent's greeting on. */
export class McpSession {
  readonly caller: AgentCaller;
  readonly #transport: StreamableHTTPServerTransport;
  readonly #server: Server;
  readonly #running = new Set<Promise<CallToolResult>>();
  readonly #refusal = Promise.withResolvers<CallToolResult>();

  constructor(
    service: ServiceContext,
    caller: AgentCaller,
    dispatch: Dispatch,
    { began, ended }: SessionEvents,
  ) {
    this.caller = caller;
    this.#transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: (id) => began(id, this),
    });
    this.#server = new Server(
      { name: PRODUCT_SLUG, title: PRODUCT_NAME, version: service.runtime.version },
      { capabilities: { tools: {}, resources: {} }, instructions: SERVER_INSTRUCTIONS },
    );
    this.#server.onclose = () => {
      if (this.#transport.sessionId) ended(this.#transport.sessionId);
    };
    this.#server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: describeTools() }));
    this.#server.setRequestHandler(CallToolRequestSchema, ({ params: { name, arguments: args = {} } }) => {
      const clientName = this.#server.getClientVersion()?.name;
      const agent = { ...caller, tool: name, ...(clientName && { clientName }) };
      return this.#answerTo(callTool(service, dispatch, agent, name, args));
    });
    this.#server.setRequestHandler(ListResourcesRequestSchema, () => ({ resources: listResources() }));
    this.#server.setRequestHandler(ReadResourceRequestSchema, ({ params: { uri } }) =>
      readResource(service, uri),
    );
  }

  begin(): Promise<void> {
    // The library's own types disagree on whether a handler may be undefined.
    return this.#server.connect(this.#transport as Transport);
  }

  answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    return this.#transport.handleRequest(request, response);
  }

  get isIdle(): boolean {
    return this.#running.size === 0;
  }

  /** Settles once nothing that the agent asked for is under way. */
  async idle(): Promise<void> {
    await Promise.allSettled(this.#running);
  }

  /** Clients take no notice of a connection that ends, so whoever waits for an answer gets the refusal first. */
  async refuse(refusal: AppError): Promise<void> {
    this.#refusal.resolve(failure(refusal));
    await this.idle();
    await setImmediate();
    await this.close();
  }

  close(): Promise<void> {
    return this.#server.close();
  }

  async #answerTo(call: Promise<CallToolResult>): Promise<CallToolResult> {
    const answer = Promise.race([call, this.#refusal.promise]);
    this.#running.add(answer);
    try {
      return await answer;
    } finally {
      this.#running.delete(answer);
    }
  }
}
