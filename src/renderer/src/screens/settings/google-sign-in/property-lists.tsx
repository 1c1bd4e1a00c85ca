import type { ReactNode } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { inWords } from '../../../bridge/in-words.ts';
import type { CallAnswer } from '../../../bridge/use-call.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import styles from './google-sign-in.module.css';

interface PropertyListsProps {
  query: CallAnswer<BridgeResult<'settings.googleProperties'>>;
}

/** What the account can read. Of the two lists, one may be missing. */
export function PropertyLists({ query: { data, error, loading } }: PropertyListsProps) {
  return (
    <>
      {loading && !data && (
        <p role="status" className="muted">
          Reading properties from Google…
        </p>
      )}
      {error && <Banner tone="fail">{inWords(error)}</Banner>}
      {data && (
        <div className={styles.properties}>
          <PropertyList
            title="Search Console"
            problem={data.gscError}
            none="This account has no Search Console properties."
            items={data.gsc?.map(({ siteUrl }) => (
              <li key={siteUrl} className="mono">
                {siteUrl}
              </li>
            ))}
          />
          <PropertyList
            title="Google Analytics 4"
            problem={data.ga4Error}
            none="This account has no GA4 properties."
            items={data.ga4?.map(({ propertyId, displayName }) => (
              <li key={propertyId}>
                {displayName} <span className="muted num">({propertyId})</span>
              </li>
            ))}
          />
        </div>
      )}
    </>
  );
}

interface PropertyListProps {
  title: string;
  /** Absent when the list could not be read. */
  items: ReactNode[] | undefined;
  problem: string | null;
  none: string;
}

function PropertyList({ title, items, problem, none }: PropertyListProps) {
  return (
    <section>
      <h4 className="strong">{title}</h4>
      {items?.length ? (
        <ul>{items}</ul>
      ) : (
        <p className="muted">{items ? none : (problem ?? 'Not available.')}</p>
      )}
    </section>
  );
}
