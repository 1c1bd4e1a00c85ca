import { Button } from '../../../components/pieces/button.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import type { Guide } from '../use-guide.ts';

interface WaysOnProps {
  site: { site_uid: string; name: string };
  guide: Guide;
  /** There is something to see elsewhere. */
  hasMore: boolean;
  hasChecks: boolean;
  /** Nothing else on the step is more pressing. */
  isMainWay: boolean;
}

/** Where to go from a first check: into the site, the Inbox, or on to its searches. */
export function WaysOn({ site, guide, hasMore, hasChecks, isMainWay }: WaysOnProps) {
  const { site_uid: siteUid, name } = site;
  const { data, stale, error } = useSite(siteUid);
  const isLinked = Boolean(data?.gsc_property);
  const link = guide.linkSearchConsole;
  return (
    <>
      {hasMore && (
        <>
          <Button
            look={isMainWay ? 'primary' : undefined}
            arrow
            onClick={() => guide.exploreSite(siteUid, isLinked)}
          >
            {isLinked ? 'Investigate search clicks' : 'Open site timeline'}
          </Button>
          <Button onClick={guide.openInbox}>Open the Inbox</Button>
          {hasChecks && !isLinked && !link && (
            <Button onClick={() => guide.move('google', 'done')}>Set up Google</Button>
          )}
        </>
      )}
      {link && data && !isLinked && !stale && !error && (
        <Button aria-label={`Link Search Console for ${name}`} onClick={() => link(siteUid)}>
          Link Search Console
        </Button>
      )}
    </>
  );
}
