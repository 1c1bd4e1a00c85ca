import { type FormEvent, useState } from 'react';
import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import {
  GOOGLE_CLIENT_ID_PATTERN,
  GOOGLE_CLIENT_ID_SUFFIX,
  GOOGLE_CLIENT_SECRET_PATTERN,
} from '#shared/google-client.ts';
import type { GoogleClientKey } from '#shared/google-client-file.ts';
import { useNotices } from '../../../acts/notices.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import styles from './google-sign-in.module.css';

interface ManualClientFormProps {
  settings: AppSettings;
  isLocked: boolean;
  onSave: (client: GoogleClientKey) => void;
}

const SAVED = { set: 'set', not_set: 'not set', unknown: 'unknown' };

/** For a client whose file is gone: Google Cloud still shows its id, and makes new secrets. */
export function ManualClientForm({ settings, isLocked, onSave }: ManualClientFormProps) {
  const { googleClientId, googleClientSecret } = settings;
  const notices = useNotices();
  const [typedId, setTypedId] = useState(googleClientId ?? '');
  const [typedSecret, setTypedSecret] = useState('');
  const id = typedId.trim();
  const secret = typedSecret.trim();
  const hasSecret = googleClientSecret === 'set';
  const idProblem =
    id && !GOOGLE_CLIENT_ID_PATTERN.test(id)
      ? `That does not look like a Google OAuth client ID (it ends in ${GOOGLE_CLIENT_ID_SUFFIX}).`
      : null;
  const secretProblem =
    secret && !GOOGLE_CLIENT_SECRET_PATTERN.test(secret)
      ? 'That does not look like a Google client secret.'
      : null;

  function submitClient(event: FormEvent) {
    event.preventDefault();
    if (isLocked) return;
    notices.clear('notice');
    notices.clear('failure');
    if (id && secret && !idProblem && !secretProblem) return onSave({ id, secret });
    notices.fail(idProblem ?? secretProblem ?? 'Enter both the client ID and the client secret.');
  }
  return (
    <form aria-label="Google OAuth client" className={styles.manual} onSubmit={submitClient}>
      <TextField
        label="OAuth client ID"
        placeholder={`1234567890-abc123def456${GOOGLE_CLIENT_ID_SUFFIX}`}
        mono
        autoComplete="off"
        spellCheck={false}
        disabled={isLocked}
        error={idProblem}
        value={typedId}
        onChange={setTypedId}
      />
      <TextField
        label={`Client secret${hasSecret ? ' (stored in the keyring; enter it again to replace)' : ''}`}
        placeholder={hasSecret ? 'Set' : 'Not set'}
        type="password"
        mono
        autoComplete="off"
        disabled={isLocked}
        error={secretProblem}
        value={typedSecret}
        onChange={setTypedSecret}
      />
      <div className={styles.acts}>
        <Button type="submit" disabled={isLocked}>
          Save client to the keyring
        </Button>
        <p className="small muted">Client secret: {SAVED[googleClientSecret]}</p>
      </div>
    </form>
  );
}
