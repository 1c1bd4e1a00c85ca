import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import styles from './control.module.css';
import { KeyCap } from './key-cap.tsx';

interface SearchFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  /** Stands in the empty field too, unless a placeholder is given. */
  label: string;
  value: string;
  onChange(value: string): void;
  /** The key that leads here; the screen listens for it. */
  shortcut?: string;
}

/** Escape empties it. */
export function SearchField({ label, value, onChange, shortcut, className, ...props }: SearchFieldProps) {
  return (
    <label className={`${styles.search} ${className ?? ''}`}>
      <Search />
      <input
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        spellCheck={false}
        {...props}
        type="search"
        className={styles.input}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {shortcut && value === '' && <KeyCap>{shortcut}</KeyCap>}
    </label>
  );
}
