import { CircleX } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import styles from './field.module.css';

export interface FieldProps {
  label: ReactNode;
  /** Explains the field, below it. */
  hint?: ReactNode;
  /** What is wrong with what it holds, and how to mend it. */
  error?: ReactNode;
  /** The id of a text elsewhere that explains it too. */
  describedBy?: string | undefined;
  /** "line" puts the label left of the control, for settings in a list; "bare" leaves it to screen readers. */
  layout?: 'line' | 'bare';
  /** For a field that others focus or link to. */
  id?: string;
}

/** What ties a control to its label, hint and error. */
export interface ControlProps {
  id: string;
  'aria-describedby': string | undefined;
  'aria-invalid': true | undefined;
}

interface FieldFrameProps extends FieldProps {
  children(control: ControlProps): ReactNode;
}

/** The frame of every field. For a control of the pieces use `TextField`, `SelectField` and the like. */
export function Field({
  label,
  hint,
  error,
  describedBy = '',
  layout,
  id: givenId,
  children,
}: FieldFrameProps) {
  const ownId = useId();
  const id = givenId ?? ownId;
  const hintId = hint ? `${id}-hint` : '';
  const errorId = error ? `${id}-error` : '';
  return (
    <div className={styles.field} data-layout={layout}>
      <label htmlFor={id} className={layout === 'bare' ? 'unseen' : undefined}>
        {label}
      </label>
      {children({
        id,
        'aria-describedby': `${errorId} ${hintId} ${describedBy}`.trim() || undefined,
        'aria-invalid': error ? true : undefined,
      })}
      {error && (
        <p id={errorId} className={styles.error}>
          <CircleX />
          <span>{error}</span>
        </p>
      )}
      {hint && (
        <p id={hintId} className={styles.hint}>
          {hint}
        </p>
      )}
    </div>
  );
}
