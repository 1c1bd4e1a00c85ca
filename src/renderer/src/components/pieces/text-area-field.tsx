import type { ComponentProps } from 'react';
import styles from './control.module.css';
import { Field, type FieldProps } from './field.tsx';

type TextArea = Omit<ComponentProps<'textarea'>, keyof FieldProps | 'value' | 'onChange'>;

interface TextAreaFieldProps extends FieldProps, TextArea {
  value: string;
  onChange(value: string): void;
}

/** Text of several lines. It grows with what is typed, from the number of rows given. */
export function TextAreaField({ value, onChange, ...props }: TextAreaFieldProps) {
  const { label, hint, error, layout, id, ...textArea } = props;
  return (
    <Field {...{ label, hint, error, layout, id }}>
      {(control) => (
        <textarea
          rows={3}
          {...textArea}
          {...control}
          className={styles.input}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}
