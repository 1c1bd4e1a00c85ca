import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** Nobody answers: a service may be started. */
export class DaemonUnavailableError extends AppError {
  override readonly name: string = 'DaemonUnavailableError';

  constructor(message = `The local ${PRODUCT_NAME} daemon is not running.`) {
    super(
      'storage_unavailable',
      message,
      { reason: 'daemon_unavailable' },
      `Start the daemon with \`${CLI_NAME} serve\` and try again.`,
    );
  }
}

/** The connection broke while a call was being written to it. */
export class CallNotSentError extends DaemonUnavailableError {
  constructor(method: string) {
    super(`Failed writing RPC '${method}' to daemon socket.`);
  }
}

/** The service took longer over a call than its caller waits, and may still finish it. */
export class CallTimedOutError extends AppError {
  constructor(method: string, timeoutMs: number) {
    super('timeout', `Daemon RPC '${method}' timed out after ${timeoutMs} ms.`);
  }
}

/** "refused": it closed the connection before answering. "no_answer": it accepted the connection and stays silent. */
export type Refusal = 'refused' | 'no_answer';

const WHERE_TO_LOOK = `\`${CLI_NAME} doctor\` and \`${CLI_NAME} logs\` show why.`;
/** Windows keeps whatever runs without an administrator's rights from what runs with them. */
export const END_ELEVATED_DAEMON = `It was started from an administrator's terminal. Run \`${CLI_NAME} stop\` in one, then start ${PRODUCT_NAME} from an ordinary one.`;

/**
 * A service holds the socket but does not serve us. It holds the workspace too: never open the stores or start another
 * service in its place.
 */
export class DaemonRefusedError extends AppError {
  override readonly name: string = 'DaemonRefusedError';
  readonly refusal: Refusal;
  readonly whatHelps: string;

  constructor(refusal: Refusal, whatHelps = WHERE_TO_LOOK) {
    const refused = refusal === 'refused';
    super(
      'storage_unavailable',
      `The ${PRODUCT_NAME} daemon is running but ${refused ? 'refused this connection' : 'did not answer'}.`,
      { reason: refused ? 'daemon_refused' : 'daemon_not_answering' },
      `${whatHelps} Nothing was run directly, because the running daemon holds the workspace.`,
    );
    this.refusal = refusal;
    this.whatHelps = whatHelps;
  }
}

/** Something listens in the service's place that does not know this user's key. */
export class DaemonNotAuthenticError extends AppError {
  override readonly name: string = 'DaemonNotAuthenticError';

  constructor(reason: string) {
    super(
      'unauthorized',
      `The process listening on the ${PRODUCT_NAME} daemon socket could not prove it is your daemon (${reason}). Nothing was sent to it.`,
      { reason: 'daemon_not_authentic' },
      `Close any other program that may be using ${PRODUCT_NAME}'s pipe, then restart ${PRODUCT_NAME}. \`${CLI_NAME} doctor\` shows what is listening.`,
    );
  }
}
