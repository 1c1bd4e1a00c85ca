/*
 * Offers agents one resource, the description of the views that they can query, and reads it for
 * them.
 */
import type { ReadResourceResult, Resource } from '@modelcontextprotocol/server';
import { QUERY_SCHEMA_RESOURCE_URI } from '#engine/mcp/query-views.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceContext } from '../service-context.ts';

const SCHEMA: Resource = {
  uri: QUERY_SCHEMA_RESOURCE_URI,
  name: 'views',
  title: 'Views for queries',
  description: 'What one row of each view is, and what its columns hold.',
  mimeType: 'application/json',
};

export function listResources(): Resource[] {
  return [SCHEMA];
}

export async function readResource({ queries }: ServiceContext, uri: string): Promise<ReadResourceResult> {
  // Only the exact address is known; anything else is refused before the views are looked at.
  if (uri !== SCHEMA.uri) throw new AppError('not_found', 'There is no such resource.');
  const { mimeType } = SCHEMA;
  // The schema is asked for at each reading and sent as JSON text, to match the listed type.
  return { contents: [{ uri, mimeType, text: JSON.stringify({ views: await queries.schema() }) }] };
}
