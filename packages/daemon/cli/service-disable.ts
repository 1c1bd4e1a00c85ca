import { turnOffLoginService } from '#engine/daemon/login-service/login-service-switch.ts';
import { command } from './command.ts';
import { loginService, ownService, reportChange } from './login-service.ts';

export default command({
  options: { remove: { type: 'boolean', help: 'Also delete the definitions that "service enable" wrote' } },
  async run({ remove = false }) {
    const manager = loginService();
    const { daemon, end } = await ownService();
    reportChange(await turnOffLoginService(manager, daemon, end, remove));
    console.log('The service no longer starts when you log in.');
  },
});
