/*
 * Draws a tick box with its label and an optional hint; `Checkbox` and `Switch` share `Toggle` and
 * differ in the role. The caller holds the state: `checked` comes in, and `onChange` gets the
 * state asked for.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import styles from './toggle.module.css';

interface ToggleProps extends Omit<ComponentProps<'input'>, 'checked' | 'onChange' | 'type' | 'value'> {
  label: ReactNode;
  hint?: ReactNode;
  checked: boolean;
  onChange(checked: boolean): void;
}

/** One of several things to tick, or a part of a form that is sent later. */
export function Checkbox(props: ToggleProps) {
  return <Toggle {...props} />;
}

/** Takes effect at once. */
export function Switch(props: ToggleProps) {
  return <Toggle role="switch" {...props} />;
}

function Toggle({ label, hint, checked, onChange, ...props }: ToggleProps) {
  const ownId = useId();
  // Ties the label and the hint to the input, so it must be unique in the page; a caller's own id
  // goes first.
  const id = props.id ?? ownId;
  return (
    <div className={styles.toggle}>
      <input
        aria-describedby={hint ? `${id}-hint` : undefined}
        {...props}
        id={id}
        type="checkbox"
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      />
      <label htmlFor={id}>{label}</label>
      {hint && <p id={`${id}-hint`}>{hint}</p>}
    </div>
  );
}
