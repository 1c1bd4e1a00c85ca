import type { LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import styles from './choice.module.css';
import { tip } from './tip.ts';

export interface ChoiceOption<Value> {
  value: Value;
  label: string;
  icon?: LucideIcon;
  /** What it is called when its label is too short to say it. */
  name?: string;
  tip?: string;
  disabled?: boolean;
  /** The focus string by which links find it */
  focus?: string;
}

interface ChoiceProps<Value> extends Omit<ComponentProps<'div'>, 'onChange' | 'children'> {
  /** Says what is chosen, to those who can't see it. */
  label: string;
  options: readonly ChoiceOption<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  size?: 'large';
}

/** Two to four ways to see or do something, one of them pressed. */
export function Choice<Value extends string | number>({
  label,
  options,
  value,
  onChange,
  size,
  ...props
}: ChoiceProps<Value>) {
  return (
    <div role="group" aria-label={label} className={styles.choice} data-size={size} {...props}>
      {options.map(({ icon: Icon, ...option }) => (
        <button
          key={option.value}
          type="button"
          aria-label={option.name}
          aria-pressed={option.value === value}
          data-focus={option.focus}
          {...tip(option.tip)}
          disabled={option.disabled}
          onClick={() => onChange(option.value)}
        >
          {Icon && <Icon />}
          {option.label}
        </button>
      ))}
    </div>
  );
}
