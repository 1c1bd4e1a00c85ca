import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { forTerminal } from './for-terminal.ts';
import type { ServiceLog } from './service-log.ts';

/** Tells whoever started the service by hand what it writes into its log, in plain words. */
export function alsoOnConsole(log: ServiceLog): ServiceLog {
  return {
    info(message) {
      log.info(message);
      console.log(forTerminal(scrubLogText(message)));
    },
    warn(message) {
      log.warn(message);
      console.warn(forTerminal(scrubLogText(message)));
    },
    error(message, error) {
      log.error(message, error);
      const reason = error === undefined ? '' : ` ${toPlainAppError(error).message}`;
      console.error(forTerminal(scrubLogText(`${message}${reason}`)));
    },
  };
}
