import type { ComponentProps, ReactNode } from 'react';
import styles from './screen-head.module.css';

interface ScreenHeadProps {
  title: ReactNode;
  /** One line on what is shown. */
  note?: ReactNode;
  actions?: ReactNode;
}

export function ScreenHead({ title, note, actions }: ScreenHeadProps) {
  return (
    <header className={styles.head}>
      <h1 className="title">{title}</h1>
      {note && (
        <div className={styles.note}>
          <div className="clip">{note}</div>
        </div>
      )}
      {actions && <div className={styles.actions}>{actions}</div>}
    </header>
  );
}

/** Tabs, then filters, standing on the rule from which the screen hangs: the `Columns` or `Section` below. */
export function ScreenTools({ className, ...props }: ComponentProps<'div'>) {
  return <div className={`${styles.tools} ${className ?? ''}`} {...props} />;
}

/** Fields that only change what is shown: they work without the service too. */
export function Filters({ className, ...props }: ComponentProps<'div'>) {
  return <div className={`${styles.filters} ${className ?? ''}`} data-offline-ok="" {...props} />;
}
