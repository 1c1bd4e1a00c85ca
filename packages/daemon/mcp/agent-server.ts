import { Server } from '@modelcontextprotocol/server';
import { SERVER_INSTRUCTIONS } from '#engine/mcp/server-instructions.ts';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import type { AgentCaller } from '../caller.ts';
import type { ServiceContext } from '../service-context.ts';
import { callTool, type Dispatch } from './call-tool.ts';
import { describeTools } from './describe-tools.ts';
import type { OpenCalls } from './open-calls.ts';
import { listResources, readResource } from './resources.ts';

/** Answers one agent, in whichever version of the protocol it speaks. */
export function agentServer(
  service: ServiceContext,
  dispatch: Dispatch,
  caller: AgentCaller,
  calls: OpenCalls,
): Server {
  const server = new Server(
    { name: PRODUCT_SLUG, title: PRODUCT_NAME, version: service.runtime.version },
    { capabilities: { tools: {}, resources: {} }, instructions: SERVER_INSTRUCTIONS },
  );
  server.setRequestHandler('tools/list', () => ({ tools: describeTools() }));
  server.setRequestHandler('tools/call', ({ params: { name, arguments: args = {} } }) => {
    const clientName = server.getClientVersion()?.name;
    const agent = { ...caller, tool: name, ...(clientName && { clientName }) };
    return calls.answerTo(callTool(service, dispatch, agent, name, args));
  });
  server.setRequestHandler('resources/list', () => ({ resources: listResources() }));
  server.setRequestHandler('resources/read', ({ params: { uri } }) => readResource(service, uri));
  return server;
}
