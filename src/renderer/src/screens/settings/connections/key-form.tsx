import { type FormEvent, type ReactNode, useState } from 'react';
import { Button } from '../../../components/pieces/button.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import type { SecretWording } from '../replace-secret.tsx';
import { useSaveSecret } from '../use-save-secret.tsx';
import styles from './connections-group.module.css';

interface KeyFormProps {
  label: string;
  placeholder: string;
  /** A whole key file, which is shown as it was pasted. */
  isFile?: boolean;
  /** On the button */
  action: string;
  /** Whether there is one already; null while the keyring can't be read. */
  saved: boolean | null | undefined;
  wording: SecretWording;
  failed: string;
  /** Answers what to tell once it is saved. */
  send: (key: string) => Promise<string>;
  /** More buttons */
  children?: ReactNode;
}

/** Takes one secret, which goes to the system keyring and is never shown again. */
export function KeyForm({
  label,
  placeholder,
  isFile,
  action,
  saved,
  send,
  children,
  ...words
}: KeyFormProps) {
  const [text, setText] = useState('');
  const saving = useSaveSecret(words.wording, words.failed);
  const key = text.trim();

  async function save(event: FormEvent) {
    event.preventDefault();
    if (key && !saving.isBusy && (await saving.save(saved, () => send(key)))) setText('');
  }
  const field = {
    label,
    placeholder,
    autoComplete: 'off',
    spellCheck: false,
    value: text,
    onChange: setText,
  };
  return (
    <form aria-label={label} className={styles.key} onSubmit={save}>
      {isFile ? <TextAreaField {...field} mono /> : <TextField {...field} type="password" mono />}
      <footer>
        <Button type="submit" disabled={!key || saving.isBusy}>
          {action}
        </Button>
        {children}
      </footer>
      {saving.dialog}
    </form>
  );
}
