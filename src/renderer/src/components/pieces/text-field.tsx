import type { ComponentProps } from 'react';
import { LOCALE } from '#shared/plain-date.ts';
import styles from './control.module.css';
import { Field, type FieldProps } from './field.tsx';

type Input = Omit<ComponentProps<'input'>, keyof FieldProps | 'value' | 'onChange'>;

export interface TextFieldProps extends FieldProps, Input {
  value: string;
  onChange(value: string): void;
  /** Addresses, keys and everything else that is read letter by letter. */
  mono?: boolean;
}

/** One line of text; with a type also a password, a date or a time. */
export function TextField({ value, onChange, mono, ...props }: TextFieldProps) {
  const { label, hint, error, describedBy, layout, id, ...input } = props;
  return (
    <Field label={label} hint={hint} error={error} describedBy={describedBy} layout={layout} id={id}>
      {(control) => (
        <input
          // A date field settles whether the day or the month comes first before it stands in the page.
          lang={LOCALE}
          type="text"
          {...input}
          {...control}
          className={styles.input}
          data-mono={mono ? '' : undefined}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}

/**
 * A number or an amount of money, as it was typed: the form reads it when it is sent, and says what is wrong with
 * it. A field of the browser's number type would hand over an empty text for "1,50".
 */
export function NumberField(props: Omit<TextFieldProps, 'mono' | 'type'>) {
  return <TextField inputMode="decimal" autoComplete="off" data-figures="" {...props} />;
}
