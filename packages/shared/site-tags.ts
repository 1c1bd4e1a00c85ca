import type { SiteRecord } from './daemon-registry/outputs/sites.ts';

/** A stored site's tags. A list that was damaged counts as none, so that one site can't hide all others. */
export function siteTags({ tags_json }: Pick<SiteRecord, 'tags_json'>): string[] {
  try {
    const tags: unknown = JSON.parse(tags_json);
    return Array.isArray(tags) ? tags : [];
  } catch {
    return [];
  }
}
