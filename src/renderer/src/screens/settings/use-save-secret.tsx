import { useNotices } from '../../acts/notices.ts';
import { useAct } from '../../acts/use-act.ts';
import { useConfirm } from '../../components/pieces/use-confirm.tsx';
import { confirmReplaceSecret, type SecretWording } from './replace-secret.tsx';

/**
 * Saves a secret in the system keyring, over a saved one only when the owner means it. Whatever else is done to the
 * secret acts on its name, `wording.what`, too.
 */
export function useSaveSecret(wording: SecretWording, failed: string) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const { run, isBusy } = useAct(failed, { on: wording.what });

  /** `send` answers what to tell once it is saved. The answer here is whether it was. */
  async function save(alreadySaved: boolean | null | undefined, send: () => Promise<string>) {
    if (!(await confirmReplaceSecret(alreadySaved, confirm, wording))) return false;
    // That an earlier one was stored would stand beside why this one wasn't.
    notices.clear('notice');
    return run(async () => notices.tell(await send()));
  }
  return { save, isBusy, dialog };
}
