import { command } from './command.ts';
import { stopService } from './stop-service.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

export default command({
  options: workspaceOptions,
  async run(values) {
    const stopped = await stopService(targetOf(values));
    console.log(stopped ? 'The service has stopped.' : 'The service is not running.');
  },
});
