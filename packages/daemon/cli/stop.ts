/*
 * Stops the workspace's service. Finding none is an ordinary answer here, whereas one that doesn't
 * end in time makes `stopService` throw.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import { command } from './command.ts';
import { stopService } from './stop-service.ts';
import { targetOf, workspaceOptions } from './workspace-options.ts';

export default command({
  options: workspaceOptions,
  async run(values) {
    const stopped = await stopService(targetOf(values));
    if (!stopped) return console.log('The service is not running.');
    console.log(`The service has stopped. An open ${PRODUCT_NAME} window starts it again.`);
  },
});
