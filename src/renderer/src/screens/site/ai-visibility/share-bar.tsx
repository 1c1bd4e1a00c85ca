import styles from './share-bar.module.css';

interface ShareBarProps {
  part: number;
  /** Nothing fills the bar while this is 0. */
  whole: number;
  tone: 'latest' | 'previous' | 'pass' | 'data';
}

/** Draws what stands beside it in figures. */
export function ShareBar({ part, whole, tone }: ShareBarProps) {
  const width = Math.max(1, whole);
  return (
    <svg
      className={styles.bar}
      data-tone={tone}
      viewBox={`0 0 ${width} 1`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <rect width={width} height="1" />
      <rect width={whole > 0 ? part : 0} height="1" />
    </svg>
  );
}
