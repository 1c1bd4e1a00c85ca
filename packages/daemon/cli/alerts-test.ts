import { desktopTestSentence } from '#shared/desktop-test-sentence.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { command } from './command.ts';
import { targetOf, withService, workspaceOptions } from './workspace-options.ts';

export default command({
  options: workspaceOptions,
  async run(values) {
    const test = await withService(targetOf(values), (client) => client.call('alerts.testDesktop'));
    const { tone, text } = desktopTestSentence(test);
    if (tone === 'fail') throw new AppError('conflict', text);
    console.log(text);
  },
});
