/*
 * Lists the publications of a site, each in a row with its own way to take it down. A row does not
 * remove itself after that: the list depends on being read again when the "sites" domain is
 * invalidated.
 */
import { useCall } from '../../../../../bridge/use-call.ts';
import { emptyListText } from '../../../../../components/format/empty-list-text.ts';
import { PublicationRow } from './publication-row.tsx';
import styles from './publishing.module.css';

/** What clients can read now, and what was not wholly taken down. */
export function LiveLinks({ siteUid }: { siteUid: string }) {
  const links = useCall(
    'reports.publications',
    { siteUid, includeUnpublished: false },
    { siteUid, invalidateDomains: ['sites'] },
  );
  // A call that is still loading or has failed also ends up as an empty list, which is why
  // emptyListText is given the call itself to choose the right words.
  const publications = links.data?.publications ?? [];
  return (
    <>
      <h4 className={styles.live}>Live links</h4>
      {publications.length === 0 ? (
        <p className="muted">
          {emptyListText(
            links,
            'Could not read the live links.',
            'Looking for live links…',
            'No live links for this site.',
          )}
        </p>
      ) : (
        <ul className={styles.links}>
          {publications.map((publication) => (
            <PublicationRow key={publication.id} publication={publication} />
          ))}
        </ul>
      )}
    </>
  );
}
