import styles from './state.module.css';

interface SkeletonProps {
  /** As many as the answer is expected to have, so that nothing jumps when it arrives. */
  lines?: number;
}

/** Holds the place of what is being read for the first time. */
export function Skeleton({ lines = 4 }: SkeletonProps) {
  return (
    <div className={styles.skeleton} aria-busy="true">
      <span className="unseen">Loading…</span>
      {Array.from({ length: lines }, (_, line) => (
        <span key={line} />
      ))}
    </div>
  );
}
