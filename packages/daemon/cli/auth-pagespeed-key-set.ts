import { command } from './command.ts';
import { readSecret } from './read-secret.ts';
import { targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  options: workspaceOptions,
  async run(values) {
    const apiKey = await readSecret('PageSpeed Insights API key');
    await withService(targetOf(values), (client) => client.call('pagespeed.saveApiKey', { apiKey }));
    console.log('The key is saved in the keyring.');
  },
});
