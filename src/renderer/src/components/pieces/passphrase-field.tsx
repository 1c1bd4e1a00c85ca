import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from './button.tsx';
import controls from './control.module.css';
import { Field, type FieldProps } from './field.tsx';
import styles from './path-field.module.css';

interface PassphraseFieldProps extends FieldProps {
  value: string;
  onChange(value: string): void;
  /** "new-password" where it is made up here */
  autoComplete?: 'off' | 'new-password';
  placeholder?: string;
}

/** A passphrase that nobody can look up later. It can be read while it is typed, so that a slip shows in time. */
export function PassphraseField({
  value,
  onChange,
  autoComplete = 'off',
  placeholder,
  ...field
}: PassphraseFieldProps) {
  const [isShown, setIsShown] = useState(false);
  return (
    <Field {...field}>
      {(control) => (
        <div className={styles.path}>
          <input
            {...control}
            className={controls.input}
            type={isShown ? 'text' : 'password'}
            data-mono={isShown && value ? '' : undefined}
            autoComplete={autoComplete}
            spellCheck={false}
            placeholder={placeholder}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
          <IconButton
            icon={isShown ? EyeOff : Eye}
            label={isShown ? 'Hide what is typed' : 'Show what is typed'}
            aria-pressed={isShown}
            data-offline-ok=""
            onClick={() => setIsShown(!isShown)}
          />
        </div>
      )}
    </Field>
  );
}
