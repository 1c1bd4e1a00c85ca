import { type FormEvent, useState } from 'react';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import { useSaveSecret } from '../use-save-secret.tsx';
import styles from './spend-group.module.css';

const LOGIN = {
  what: 'DataForSEO login',
  usedFor: 'Paid checks sign in with this login from now on, and are charged to its DataForSEO account.',
};

export function DataForSeoLoginForm() {
  const settings = useAppSettings().data;
  const [login, setLogin] = useState('');
  const [password, setPassword] = useState('');
  const saving = useSaveSecret(LOGIN, 'Failed to store DataForSEO credentials.');
  const isFilled = login.trim() !== '' && password.trim() !== '';

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!isFilled) return;
    const isSaved = await saving.save(settings?.dfsConfigured, async () => {
      const secret = { kind: 'dfs_credentials', login: login.trim(), secret: password.trim() } as const;
      return (await invoke('settings.saveSecret', secret)).message;
    });
    if (isSaved) setPassword('');
  }
  return (
    <form aria-label="DataForSEO login" className={styles.login} onSubmit={save}>
      <TextField
        label="DataForSEO Login Email"
        mono
        autoComplete="off"
        spellCheck={false}
        value={login}
        onChange={setLogin}
      />
      <TextField
        label="API Password"
        type="password"
        mono
        autoComplete="new-password"
        value={password}
        onChange={setPassword}
      />
      <Button type="submit" disabled={!isFilled || saving.isBusy}>
        Save DataForSEO Login
      </Button>
      {saving.dialog}
    </form>
  );
}
