import type { PublishPlace } from '#shared/reports/publish-targets.ts';

/** Names a place by what leads there. The address under which its files are read isn't part of that. */
export function placeKey({ kind, settings }: PublishPlace): string {
  const { publicBaseUrl: _base, customDomain: _domain, ...way } = settings as Record<string, unknown>;
  return JSON.stringify([kind, way]);
}
