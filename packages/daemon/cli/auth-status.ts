import type { AuthStatus } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

const GOOGLE_ACCESS: Record<AuthStatus['googleAccess'], string> = {
  connected: 'connected',
  expired: 'ended by Google',
  not_connected: 'not connected',
  keyring_locked: 'unknown',
  keyring_unavailable: 'unknown',
};

export default command({
  options: { ...jsonOption, ...workspaceOptions },
  async run(values) {
    const status = await withService(targetOf(values), (client) => client.call('auth.status'));
    printAnswer(status, values, inWords);
  },
});

function inWords(status: AuthStatus): string {
  const { googleAccountEmail, googleAccountHint, googleNextStep, keyringError } = status;
  const account = googleAccountEmail ?? googleAccountHint;
  // Nobody can see into a closed keyring, so nothing in it is known to be missing.
  const saved = (isSaved: boolean | undefined) =>
    keyringError !== null || isSaved === undefined ? 'unknown' : isSaved ? 'saved' : 'not saved';
  const list = columns([
    ['Google', GOOGLE_ACCESS[status.googleAccess] + (account ? ` (${account})` : '')],
    ['DataForSEO login', saved(status.dfsConfigured)],
    ['PageSpeed key', saved(status.pagespeedKey === undefined ? undefined : status.pagespeedKey === 'set')],
    ['Bing key', saved(status.bingConfigured)],
    ['Australian Business Register id', saved(status.abrGuidConfigured)],
  ]);
  const next = keyringError ?? googleNextStep;
  return next ? `${list}\n\n${next}` : list;
}
