import { UNKNOWN } from '../format/figures.ts';
import styles from './null-value.module.css';

interface NullValueProps {
  /** Why the value is unknown, in plain words. */
  reason: string;
  /** What stands in its place; a word instead of the dash where there is room. */
  label?: string;
  /** Whether there is no such value, or it will still come. Read from the reason when absent. */
  kind?: 'absent' | 'pending';
}

const PENDING_WORDS = /lag|wait|unlinked|not connected|pending|enough|not final/i;

/** Stands where a figure is unknown. Nothing else may: a zero would be a figure. */
export function NullValue({ reason, label = UNKNOWN, kind = kindOf(reason) }: NullValueProps) {
  return (
    <span
      className={styles.unknown}
      role="img"
      aria-label={`Unknown: ${reason}`}
      data-tip={reason}
      data-kind={kind}
      data-words={label === UNKNOWN ? undefined : ''}
    >
      {label}
    </span>
  );
}

function kindOf(reason: string): 'absent' | 'pending' {
  return PENDING_WORDS.test(reason) ? 'pending' : 'absent';
}
