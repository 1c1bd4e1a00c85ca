import { ArrowRight, type LucideIcon } from 'lucide-react';
import { type ComponentProps, type MouseEvent, useState } from 'react';
import styles from './button.module.css';
import { tip } from './tip.ts';
import { useSteadyWidth } from './use-steady-width.ts';

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'disabled' | 'title'> {
  /** One primary on a screen. "danger" destroys; "quiet" is for what matters less. */
  look?: 'primary' | 'danger' | 'quiet';
  size?: 'small';
  icon?: LucideIcon;
  /** For a button that leads somewhere. */
  arrow?: boolean;
  /** A sentence says why it can't be pressed, and leaves it within reach of the keyboard. */
  disabled?: boolean | string;
  /** Shown on pointing at it and on keyboard focus. */
  tip?: string;
}

export function Button({ look, size, icon: Icon, arrow, tip: hint, disabled, ...props }: ButtonProps) {
  const notePress = useSteadyWidth(Boolean(disabled));
  const [hasFocus, setHasFocus] = useState(false);
  // One that can't be pressed again, once it was, keeps the keyboard's place.
  const staysInReach = typeof disabled === 'string' || hasFocus;
  return (
    <button
      type="button"
      className={styles.button}
      onClickCapture={notePress}
      data-look={look}
      data-size={size}
      {...tip(hint, props['aria-label'])}
      onFocus={() => setHasFocus(true)}
      onBlur={() => setHasFocus(false)}
      {...props}
      {...(disabled && staysInReach ? refusal(disabled) : { disabled: Boolean(disabled) })}
    >
      {Icon && <Icon />}
      {props.children}
      {arrow && <ArrowRight />}
    </button>
  );
}

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'arrow' | 'aria-label'> {
  icon: LucideIcon;
  /** What it does: its name, and its tip unless that says more. */
  label: string;
}

export function IconButton({ label, tip: hint = label, look = 'quiet', ...props }: IconButtonProps) {
  return <Button aria-label={label} tip={hint} look={look} data-only="" {...props} />;
}

interface LinkButtonProps extends Omit<ComponentProps<'button'>, 'title'> {
  arrow?: boolean;
  tip?: string;
}

/** A step to somewhere else, where a framed button would be too loud. */
export function LinkButton({ arrow = false, tip: hint, children, ...props }: LinkButtonProps) {
  return (
    <button type="button" className={styles.link} {...tip(hint)} {...props}>
      {children}
      {arrow && <ArrowRight />}
    </button>
  );
}

/** Not the disabled property: the browser would take such a button, and its reason, out of the keyboard's reach. */
function refusal(reason: string | true) {
  return {
    'aria-disabled': true,
    ...(reason !== true && tip(reason)),
    // Also keeps a submit button from sending its form.
    onClick: (event: MouseEvent) => event.preventDefault(),
  };
}
