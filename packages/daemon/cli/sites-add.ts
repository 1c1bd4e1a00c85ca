/*
 * Adds a site to the workspace through the running service and confirms it with the name and
 * domain that the service answers, which need not be spelled as they were typed.
 */
import { normalizeDomain } from '#shared/canonical-text.ts';
import { slugify } from '#shared/slugify.ts';
import { command } from './command.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

/** What the application sets for a new site. */
const COUNTRY = 'aus';

export default command({
  operands: ['<address>'],
  options: {
    name: { type: 'string', value: 'name', help: "The business's name; the domain when left out" },
    slug: { type: 'string', value: 'text', help: 'A short name for it; made from the domain when left out' },
    ...jsonOption,
    ...workspaceOptions,
  },
  async run(values, [address = '']) {
    // Used only where name or slug is left out. `||` after `trim()` makes a blank `--name` count
    // as left out too, and the service gets the address as it was typed.
    const domain = normalizeDomain(address);
    const { site } = await withService(targetOf(values), (client) =>
      client.call('sites.create', {
        name: values.name?.trim() || domain,
        slug: slugify(values.slug?.trim() || domain),
        domain: address,
        // The service finds the home page, whichever page's address this is.
        url: '',
        clientGroup: 'local_client',
        countryCode: COUNTRY,
      }),
    );
    printAnswer(site, values, ({ name, domain }) => `Added ${name} (${domain}).`);
  },
});
