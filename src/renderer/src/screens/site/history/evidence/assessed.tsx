import { formatInt } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';

/** How many of those that were looked through. With none there is nothing to count. */
export function assessed(count: number | null, total: number) {
  if (count === null || total === 0) return <NullValue reason="No assessed samples" />;
  return `${formatInt(count)} of ${formatInt(total)}`;
}
