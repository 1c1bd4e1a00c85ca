import { plainAge } from '#shared/plain-age.ts';
import { formatTimestamp } from '../format/dates.ts';
import { useMinute } from '../format/use-minute.ts';
import { NullValue } from '../pieces/null-value.tsx';
import { tip } from '../pieces/tip.ts';

interface AgeProps {
  at: string | null;
  /** Why there is no time */
  unknown: string;
}

/** How long ago something was. Pointing at it tells the moment. */
export function Age({ at, unknown }: AgeProps) {
  useMinute();
  const words = plainAge(at);
  if (!at || words === null) return <NullValue reason={unknown} label="unknown" kind="absent" />;
  return (
    <time dateTime={at} {...tip(formatTimestamp(at))}>
      {words}
    </time>
  );
}
