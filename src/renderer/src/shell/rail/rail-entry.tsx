import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { tip } from '../../components/pieces/tip.ts';
import styles from './left-rail.module.css';

export interface ScreenEntry {
  icon: LucideIcon;
  name: string;
  hint?: string;
  /** How many there are of what it leads to. */
  count?: ReactNode;
}

interface RailEntryProps extends ScreenEntry {
  current: boolean;
  onSelect: () => void;
}

/** One way to go: an icon and a name, or in a narrow rail the icon alone. */
export function RailEntry({ icon: Icon, name, hint = name, current, onSelect, count }: RailEntryProps) {
  return (
    <button
      type="button"
      className={styles.entry}
      aria-current={current ? 'page' : undefined}
      {...tip(hint, name)}
      onClick={onSelect}
    >
      <Icon />
      <span className={styles.name}>{name}</span>
      {count}
    </button>
  );
}
