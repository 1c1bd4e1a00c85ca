/*
 * Shows the small signs of state: badges, marks, the sign for an unknown value and progress bars.
 * Badges and marks are drawn from the two lists, with a caption beside each, and nothing here
 * holds state. An unknown value is set next to a real zero, so that the difference between them
 * can be seen.
 */
import { Mark } from '#window/components/pieces/mark.tsx';
import { NullValue } from '#window/components/pieces/null-value.tsx';
import { Progress } from '#window/components/pieces/progress.tsx';
import { Section } from '#window/components/pieces/section.tsx';
import { StatusBadge } from '#window/components/pieces/status-badge.tsx';
import styles from './specimen.module.css';

/**
 * The tone is the key of its row, so each may appear once. The frozen badge is written out on its
 * own below because it shares the warn tone and brings its own icon.
 */
const BADGES = [
  { tone: 'pass', label: 'Worked', means: 'a check that passed' },
  { tone: 'warn', label: 'Waiting GSC Lag', means: 'a caution' },
  { tone: 'fail', label: 'Data stopped', means: 'a failure: the word is red too' },
  { tone: 'data', label: 'Page changed', means: 'for information' },
  { tone: 'neutral', label: 'Inconclusive', means: 'no judgement' },
] as const;

/**
 * Pairs of shape and caption. The shape is the key, and the const assertion keeps it a literal
 * that Mark can check.
 */
const MARKS = [
  ['high', 'High'],
  ['ok', 'OK'],
  ['medium', 'Medium'],
  ['attention', 'Needs attention'],
  ['info', 'Info'],
  ['stopped', 'Data stopped'],
] as const;

/**
 * The second progress bar has null for both done and total, which means that nothing has been
 * counted yet. That is a different state from 0 of 16.
 */
export function SignPieces() {
  return (
    <Section title="Badges in five tones">
      <ul className={styles.lines}>
        {BADGES.map(({ tone, label, means }) => (
          <li key={tone}>
            <StatusBadge tone={tone} label={label} />
            <span className="small muted">{means}</span>
          </li>
        ))}
        <li>
          <StatusBadge tone="warn" icon="freeze" label="Frozen · 7d left" />
          <span className="small muted">a release freeze</span>
        </li>
      </ul>
      <h3 className="head">Marks</h3>
      <ul className={`${styles.lines} ${styles.two}`}>
        {MARKS.map(([shape, label]) => (
          <li key={shape}>
            <Mark shape={shape} />
            {label}
          </li>
        ))}
      </ul>
      <h3 className="head">Unknown, never zero</h3>
      <ul className={styles.lines}>
        {['Not in Top 20 at this coordinate', 'Waiting GSC final data'].map((reason) => (
          <li key={reason}>
            <NullValue reason={reason} />
            <span className="small muted">{reason}</span>
          </li>
        ))}
        <li>
          <span className="num">0</span>
          <span className="small muted">a real zero</span>
        </li>
      </ul>
      <h3 className="head">Progress</h3>
      <Progress label="Search Console backfill, month 9 of 16" done={9} total={16} />
      <Progress label="Backup, nothing counted yet" done={null} total={null} />
    </Section>
  );
}
