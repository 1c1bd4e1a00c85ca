import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import { READ, READ_TOOLS } from '#engine/mcp/read-tools.ts';
import { toolFields } from './tool-fields.ts';
import { TOOLS } from './tools.ts';

let described: Tool[] | undefined;

/** What every agent is told of the tools. */
export function describeTools(): Tool[] {
  described ??= Object.entries(TOOLS).map(([name, tool]) => {
    const fields = [...toolFields(tool)].map(([field, { schema }]) => [field, schema]);
    const { $schema, ...inputSchema } = z.toJSONSchema(z.strictObject(Object.fromEntries(fields)), {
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
    };
  });
  return described;
}
