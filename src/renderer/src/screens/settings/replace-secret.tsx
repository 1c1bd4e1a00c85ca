import { PRODUCT_NAME } from '#shared/brand.ts';
import type { ConfirmRequest } from '../../components/pieces/confirm-dialog.tsx';
import type { Confirm } from '../../components/pieces/use-confirm.tsx';

export interface SecretWording {
  /** "Bing Webmaster Tools key" */
  what: string;
  /** What is done with it from then on, in a sentence. */
  usedFor: string;
}

/**
 * Asks before a saved secret is written over. Nothing is asked where none is saved, or where nobody can tell: the
 * keyring then refuses by itself.
 */
export async function confirmReplaceSecret(
  alreadySaved: boolean | null | undefined,
  confirm: Confirm,
  wording: SecretWording,
): Promise<boolean> {
  return alreadySaved !== true || confirm(replaceSecretRequest(wording));
}

export function replaceSecretRequest({ what, usedFor }: SecretWording): ConfirmRequest {
  return {
    title: `Replace the saved ${what}?`,
    body: (
      <>
        <p>
          A {what} is already saved in the system keyring. Saving this one replaces it, and the old one is not
          kept anywhere in {PRODUCT_NAME}.
        </p>
        <p>{usedFor}</p>
      </>
    ),
    confirmLabel: 'Replace it',
    cancelLabel: 'Keep the saved one',
    tone: 'caution',
  };
}
