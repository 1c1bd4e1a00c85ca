/*
 * Works out the arguments an MCP tool offers to agents, starting from the input schema of the
 * daemon method behind it or from the tool's own shape. Fields pass through a filter, then each
 * gets an agent-facing name and, for some, a description. The map is keyed by the agent's name and
 * keeps the method's own name in `field`, so a caller can translate arguments back.
 */
import { z } from 'zod';
import { daemonInputSchemas } from '#shared/daemon-registry/daemon-input-schemas.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { OWNER_FIELDS } from '../server/owner-fields.ts';
import type { AgentTool } from './agent-tool.ts';

export interface ToolField {
  /** As the method calls it. */
  field: string;
  schema: z.ZodType;
}

/**
 * For these methods `offset` is offered as `cursor`, the name under which the tool texts tell
 * agents to pass `nextCursor` back.
 */
const PAGED: readonly DaemonMethod[] = ['query.execute', 'evidence.read'];

/** What a tool takes, by the names that agents use. Fields that only the owner may send aren't offered. */
export function toolFields(tool: AgentTool): Map<string, ToolField> {
  const method = 'method' in tool ? tool.method : null;
  const shape = 'takes' in tool ? tool.takes.shape : shapeOf(tool.method);
  // A `slug` beside `siteUid` would be a second way to name the same site, since `site` already
  // takes a slug. A method with `slug` alone keeps it.
  const fields = Object.entries(shape).filter(
    ([field]) => !OWNER_FIELDS.has(field) && !(field === 'slug' && 'siteUid' in shape),
  );
  return new Map(
    fields.map(([field, schema]) => [
      agentsName(method, field),
      { field, schema: described(field, schema as z.ZodType) },
    ]),
  );
}

function shapeOf(method: DaemonMethod): z.ZodRawShape {
  const schema: z.ZodType = daemonInputSchemas[method];
  // An input that may be left out as a whole is unwrapped first, as the optional wrapper has no
  // shape. Input that is no object gives a tool without fields.
  const inner = schema instanceof z.ZodOptional ? schema.unwrap() : schema;
  return inner instanceof z.ZodObject ? inner.shape : {};
}

function agentsName(method: DaemonMethod | null, field: string): string {
  if (field === 'siteUid') return 'site';
  if (field === 'siteUids') return 'sites';
  // The prefix decides: `id` of `workOrders.claim` becomes `workOrderId`, while `id` of a method
  // outside that group stays `id`.
  if (field === 'id' && method?.startsWith('workOrders.')) return 'workOrderId';
  if (field === 'offset' && method && PAGED.includes(method)) return 'cursor';
  return field;
}

function described(field: string, schema: z.ZodType): z.ZodType {
  switch (field) {
    case 'siteUid':
      return schema.describe("The site's slug, domain or id.");
    case 'siteUids':
      return schema.describe("The sites' slugs, domains or ids.");
    case 'exactPaths':
      // People leave out the first slash, which the method insists on.
      return z
        .array(z.string())
        .min(1)
        .max(5)
        .exactOptional()
        .describe('Pages to follow, such as "/services", in place of those that lost most.');
    case 'idempotencyKey':
      return schema.describe('A key of your own, to retry with for 24 hours without acting twice.');
    case 'dryRun':
      return schema.describe(
        'Leave it out: whatever costs money is only priced here, and bought with paid_confirm.',
      );
    default:
      return schema;
  }
}
