import { useState } from 'react';
import { inWords } from '../../bridge/in-words.ts';
import { Button } from './button.tsx';
import controls from './control.module.css';
import { Field, type FieldProps } from './field.tsx';
import styles from './path-field.module.css';

interface PathFieldProps extends FieldProps {
  value: string;
  onChange(value: string): void;
  placeholder?: string;
  /** On the button beside it: "Browse…" */
  chooseLabel: string;
  /** Shows the system's dialog. Answers null when nothing was chosen, which leaves the field as it is. */
  choose(): Promise<string | null>;
  disabled?: boolean;
}

/** The path of a file or folder, typed or chosen. */
export function PathField({
  value,
  onChange,
  placeholder,
  chooseLabel,
  choose,
  disabled,
  ...field
}: PathFieldProps) {
  const [problem, setProblem] = useState<string | null>(null);

  function change(typed: string) {
    setProblem(null);
    // Windows copies paths in quotation marks.
    onChange(typed.replace(/^\s*"(.+)"\s*$/, '$1'));
  }
  async function browse() {
    setProblem(null);
    try {
      const path = await choose();
      if (path !== null) onChange(path);
    } catch (thrown) {
      // A computer without such dialogs: the path can still be typed.
      setProblem(inWords(thrown as Error));
    }
  }
  // Nothing is wrong with the path itself.
  const hint = problem === null ? field.hint : <span role="alert">{problem}</span>;
  return (
    <Field {...field} hint={hint}>
      {(control) => (
        <div className={styles.path}>
          <input
            {...control}
            className={controls.input}
            type="text"
            data-mono={value ? '' : undefined}
            autoComplete="off"
            spellCheck={false}
            placeholder={placeholder}
            value={value}
            onChange={(event) => change(event.target.value)}
          />
          <Button disabled={disabled ?? false} onClick={browse}>
            {chooseLabel}
          </Button>
        </div>
      )}
    </Field>
  );
}
