import type { ComponentProps } from 'react';
import styles from './control.module.css';
import { Field, type FieldProps } from './field.tsx';

type TextArea = Omit<ComponentProps<'textarea'>, keyof FieldProps | 'value' | 'onChange'>;

interface TextAreaFieldProps extends FieldProps, TextArea {
  value: string;
  onChange(value: string): void;
  mono?: boolean;
}

/** Text of several lines. It grows with what is typed, from the number of rows given. */
export function TextAreaField({ value, onChange, mono, rows = 3, ...props }: TextAreaFieldProps) {
  const { label, hint, error, describedBy, layout, id, ...textArea } = props;
  return (
    <Field label={label} hint={hint} error={error} describedBy={describedBy} layout={layout} id={id}>
      {(control) => (
        <textarea
          {...textArea}
          {...control}
          rows={rows}
          className={styles.input}
          data-mono={mono ? '' : undefined}
          // The browser forgets the rows of a field that grows.
          style={{ minHeight: `calc(${rows}lh + 12px)` }}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}
