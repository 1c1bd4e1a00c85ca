import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './section.module.css';

interface SectionProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: ReactNode;
  /** Before the title */
  icon?: LucideIcon;
  /** Beside the title: a period, a badge. */
  note?: ReactNode;
  /** At the right end of the head. */
  actions?: ReactNode;
  /** The level of its heading: 3 within a part of the screen that has a heading itself. */
  level?: 2 | 3;
}

/** Hangs from a rule. Within `Columns` the rule is theirs. */
export function Section({
  title,
  icon: Icon,
  note,
  actions,
  level = 2,
  className,
  children,
  ...props
}: SectionProps) {
  const Heading = `h${level}` as const;
  return (
    <section className={`${styles.section} ${className ?? ''}`} {...props}>
      <header className={styles.head}>
        <Heading className="head">
          {Icon ? (
            <span className={styles.title}>
              <Icon />
              <span>{title}</span>
            </span>
          ) : (
            title
          )}
        </Heading>
        {note && <div className="muted">{note}</div>}
        {actions && <div className={styles.actions}>{actions}</div>}
      </header>
      {children}
    </section>
  );
}

/** Sections side by side, as the columns of a page. How wide they are is for the screen's own sheet to say. */
export function Columns({ className, ...props }: ComponentProps<'div'>) {
  return <div className={`${styles.columns} ${className ?? ''}`} {...props} />;
}

/** For what stands apart from the sheet: a form, a secret shown once. Not for grouping. */
export function Panel({ className, ...props }: ComponentProps<'div'>) {
  return <div className={`${styles.panel} ${className ?? ''}`} {...props} />;
}
