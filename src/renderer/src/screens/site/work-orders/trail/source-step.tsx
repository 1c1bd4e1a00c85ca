/*
 * Shows the change in clicks that was saved with the work order, or says that no comparison was
 * saved. The difference is after minus before, and its sign chooses the wording.
 */
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatInt } from '../../../../components/format/figures.ts';

/** What the page had lost when the order was written. */
export function SourceStep({ source }: Pick<TrailOrder, 'source'>) {
  return (
    <>
      <h3 className="head">Original page comparison</h3>
      {source ? (
        <>
          <p className="ask num">{changeOf(source.postClicks - source.preClicks)}</p>
          <p>
            Google clicks to {source.path} across all countries. The dates above are Search Console days in
            Pacific time.
          </p>
          <p className="muted">
            These figures were saved when the work order was created. The release has its own comparison
            windows.
          </p>
        </>
      ) : (
        <p>
          No page comparison was saved for this work order. Draft from a page in Investigation to keep its
          original figures.
        </p>
      )}
    </>
  );
}

/**
 * The count is formatted without its sign, since the word carries the direction: 300 before and
 * 180 after give -120, shown as "120 fewer clicks". Zero has wording of its own.
 */
function changeOf(clicks: number): string {
  const count = formatInt(Math.abs(clicks));
  return clicks === 0 ? `${count} change in clicks` : `${count} ${clicks < 0 ? 'fewer' : 'more'} clicks`;
}
