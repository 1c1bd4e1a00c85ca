import { ChevronDown, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './fold.module.css';

interface FoldProps {
  icon: LucideIcon;
  title: string;
  text: string;
  look?: 'headline';
  isOpen?: boolean;
  children: ReactNode;
}

/** A line across the sheet that says enough while it is closed. */
export function Fold({ icon: Icon, title, text, look, isOpen, children }: FoldProps) {
  return (
    <details className={styles.fold} open={isOpen}>
      <summary data-look={look}>
        <Icon />
        <span>
          <b>{title}</b> {text}
        </span>
        <ChevronDown />
      </summary>
      <div className={styles.content}>{children}</div>
    </details>
  );
}
