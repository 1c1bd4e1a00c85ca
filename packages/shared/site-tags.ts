import type { SiteRecord } from './daemon-registry/outputs/sites.ts';
import { parseJson } from './parse-json.ts';
import { textsIn } from './texts-in.ts';

/** A stored site's tags. A list that was damaged counts as none, so that one site can't hide all others. */
export function siteTags({ tags_json }: Pick<SiteRecord, 'tags_json'>): string[] {
  return textsIn(parseJson(tags_json));
}
