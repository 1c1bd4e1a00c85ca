import { useId, useState } from 'react';
import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { useNotices } from '../../../acts/notices.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { FileButton } from '../../../components/pieces/file-button.tsx';
import { hasOwnClient } from './google-access.ts';
import { GoogleOwnClientGuide } from './google-own-client-guide.tsx';
import { GoogleScopeLines } from './google-scope-lines.tsx';
import styles from './google-sign-in.module.css';
import { ManualClientForm } from './manual-client-form.tsx';
import { readGoogleClientFile } from './read-google-client-file.ts';
import { useSaveClient } from './use-save-client.tsx';

interface OwnClientProps {
  settings: AppSettings;
  /** A sign-in with the client is under way. */
  isWaiting: boolean;
}

/** Takes the owner's own Google client, from its file or typed in, and tells how to make one. */
export function OwnClient({ settings, isWaiting }: OwnClientProps) {
  const notices = useNotices();
  const { save, isBusy, dialog } = useSaveClient(settings);
  const [isTyping, setIsTyping] = useState(false);
  const formId = useId();
  const ownClient = hasOwnClient(settings);
  const isLocked = isBusy || isWaiting || ownClient === null;

  async function importClient(file: File) {
    notices.clear('notice');
    notices.clear('failure');
    const read = await readGoogleClientFile(file);
    if (!read.ok) notices.fail(read.message);
    else if (await save(read, true)) setIsTyping(false);
  }
  return (
    <div className={styles.ownClient}>
      {ownClient === false && <GoogleOwnClientGuide scopes={<GoogleScopeLines />} />}
      {ownClient !== false && settings.googleClientId && (
        <p className={styles.wrapping}>
          Saved Google client · <span className="mono">{settings.googleClientId}</span>
        </p>
      )}
      <div className={styles.acts}>
        <FileButton
          look={ownClient === false ? 'primary' : undefined}
          accept=".json,application/json"
          fileLabel="Google Desktop app JSON"
          disabled={isLocked}
          onChoose={importClient}
        >
          {ownClient ? 'Replace from JSON' : 'Choose client JSON'}
        </FileButton>
        <Button
          disabled={isLocked}
          aria-expanded={isTyping}
          aria-controls={formId}
          onClick={() => setIsTyping(!isTyping)}
        >
          {isTyping ? 'Hide manual entry' : 'Enter details manually'}
        </Button>
      </div>
      <p className="small muted">
        The file stays on this computer. Review the client ID before saving the secret to your keyring.
      </p>
      <div id={formId} hidden={!isTyping}>
        {isTyping && (
          <ManualClientForm
            settings={settings}
            isLocked={isLocked}
            onSave={async (client) => {
              if (await save(client, false)) setIsTyping(false);
            }}
          />
        )}
      </div>
      {dialog}
    </div>
  );
}
