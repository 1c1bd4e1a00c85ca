/*
 * Asks the running service for its sites and prints a row with slug, name and address for each, or
 * a hint at the command that adds one while there are none.
 */
import { CLI_NAME } from '#shared/brand.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  options: { ...jsonOption, ...workspaceOptions },
  async run(values) {
    const { sites } = await withService(targetOf(values), (client) => client.call('sites.list'));
    printAnswer(sites, values, () =>
      sites.length === 0
        ? `There is no site yet. \`${CLI_NAME} sites add\` adds one.`
        : columns(sites.map(({ slug, name, url }) => [slug, name, url])),
    );
  },
});
