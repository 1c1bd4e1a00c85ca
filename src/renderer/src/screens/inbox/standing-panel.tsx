import { ChevronDown } from 'lucide-react';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useRef } from 'react';
import styles from './standing-panel.module.css';

interface StandingPanelProps extends Omit<ComponentProps<'section'>, 'title' | 'onToggle'> {
  title: string;
  /** Beside the title: a date */
  note?: ReactNode;
  /** One line on what is inside */
  summary: ReactNode;
  isOpen: boolean;
  onToggle: () => void;
}

/** A line above the entries that opens into a report. */
export function StandingPanel({
  title,
  note,
  summary,
  isOpen,
  onToggle,
  children,
  ...props
}: StandingPanelProps) {
  const id = useId();
  const line = useRef<HTMLButtonElement>(null);
  function closeOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape' || !isOpen) return;
    // What was opened within an entry stays.
    event.stopPropagation();
    onToggle();
    line.current?.focus();
  }
  return (
    <section className={styles.panel} aria-label={title} onKeyDown={closeOnEscape} {...props}>
      <h2>
        <button
          ref={line}
          type="button"
          className={styles.line}
          aria-expanded={isOpen}
          aria-labelledby={`${id}-title`}
          aria-describedby={`${id}-summary`}
          onClick={onToggle}
        >
          <span className={styles.name}>
            <span id={`${id}-title`}>{title}</span>
            {note && <span className={styles.note}>{note}</span>}
          </span>
          <span id={`${id}-summary`}>{summary}</span>
          <ChevronDown />
        </button>
      </h2>
      {isOpen && <div className={styles.body}>{children}</div>}
    </section>
  );
}

/** Keeps a panel's line free until it has something to say, so that the entries below stay where they are. */
export function StandingPlace() {
  return <div className={`${styles.panel} ${styles.line}`} />;
}
