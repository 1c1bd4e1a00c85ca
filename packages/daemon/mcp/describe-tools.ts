import type { Tool } from '@modelcontextprotocol/server';
import { z } from 'zod';
import { READ, READ_TOOLS } from '#engine/mcp/read-tools.ts';
import { toolFields } from './tool-fields.ts';
import { TOOLS } from './tools.ts';

/**
 * These only add to the workspace, and lead to nobody whom the agent chooses. Programs that run an agent unattended refuse
 * it whatever may destroy something or reaches out, and a tool without hints counts as both. All others go on to be asked
 * for: they spend money, freeze pages or end a Work Order for good.
 */
const ADDS = {
  readOnlyHint: false,
  destructiveHint: false,
  idempotentHint: false,
  openWorldHint: false,
} as const;
const ADDING_TOOLS: ReadonlySet<string> = new Set([
  'facts_save',
  'work_order_create',
  'work_order_claim',
  'work_order_submit',
  'work_order_ask',
  'work_order_attach_pr',
]);

let described: Tool[] | undefined;

/** What every agent is told of the tools. */
export function describeTools(): Tool[] {
  described ??= Object.entries(TOOLS).map(([name, tool]) => {
    const fields = [...toolFields(tool)].map(([field, { schema }]) => [field, schema]);
    const { $schema: _dialect, ...inputSchema } = z.toJSONSchema(z.strictObject(Object.fromEntries(fields)), {
      io: 'input',
      override: ({ jsonSchema }) => {
        // Every agent reads all of it, and these say nothing.
        if (jsonSchema.format === 'date') delete jsonSchema.pattern;
        if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
      },
    });
    return {
      name,
      description: tool.about,
      inputSchema: inputSchema as Tool['inputSchema'],
      ...(READ_TOOLS.includes(name) && { annotations: { ...READ } }),
      ...(ADDING_TOOLS.has(name) && { annotations: { ...ADDS } }),
    };
  });
  return described;
}
