/*
 * Looks sites up by a part of their name, slug or domain, ignoring case, and gives the ids that
 * other tools take.
 */
import { z } from 'zod';
import { madeTool } from '../agent-tool.ts';

export const sitesFind = madeTool({
  about: 'The sites of the workspace. Any of slug, domain and id names a site in the other tools.',
  takes: z.strictObject({
    search: z.string().exactOptional().describe('A part of a name, a slug or a domain.'),
  }),
  async answer({ search = '' }, ask) {
    // An empty search finds all sites, since every text contains the empty string. " Plumb " is
    // sought as "plumb".
    const sought = search.trim().toLowerCase();
    const { sites } = await ask('sites.list', undefined);
    const found = sites.filter(({ name, slug, domain }) =>
      [name, slug, domain].some((text) => text.toLowerCase().includes(sought)),
    );
    return {
      count: found.length,
      sites: found.map(({ site_uid, slug, name, domain, client_group, tags_json }) => ({
        slug,
        domain,
        name,
        siteUid: site_uid,
        clientGroup: client_group,
        tags: JSON.parse(tags_json),
      })),
    };
  },
});
