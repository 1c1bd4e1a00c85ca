/*
 * Presents the Google sign-in and, where it applies, a button to link Search Console for one site.
 * The app settings must have been read before the card is shown; until then a loading or an error
 * notice stands in its place. The site comes from the guide, and LinkSite checks for itself
 * whether there is anything left to link.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import { GoogleSignInCard } from '../../settings/google-sign-in/google-sign-in-card.tsx';
import { useAppSettings } from '../../settings/use-app-settings.ts';
import type { Guide } from '../use-guide.ts';
import { StepLoading, StepUnreadable } from './step-notices.tsx';
import styles from './steps.module.css';

/** Why to sign in, and the sign-in. Then the first site's searches are one step away. */
export function GoogleStep({ guide }: { guide: Guide }) {
  const { data, error, reload } = useAppSettings();
  const { sites } = guide.siteList;
  const { firstSiteUid } = guide.progress;
  // Prefers the site recorded in the guide's progress. Failing that, a single site is taken; with
  // two or more there is no telling which is meant, so none is offered.
  const site =
    sites.find(({ site_uid }) => site_uid === firstSiteUid) ?? (sites.length === 1 ? sites[0] : undefined);
  // An error counts only while there is no data. Settings that were already read stay on screen if
  // a later read fails.
  if (!data && error)
    return <StepUnreadable what="the Google sign-in" message={inWords(error)} onRetry={reload} />;
  if (!data) return <StepLoading what="the Google sign-in" />;
  return (
    <div className={styles.body}>
      <p className="prose">
        Connecting Google lets {PRODUCT_NAME} read Search Console (searches, clicks and indexing) and
        Analytics (visits) for your sites. Both are read-only: {PRODUCT_NAME} never changes anything in your
        Google accounts.
      </p>
      <GoogleSignInCard />
      {site && guide.linkSearchConsole && <LinkSite site={site} onLink={guide.linkSearchConsole} />}
    </div>
  );
}

interface LinkSiteProps {
  site: { site_uid: string; name: string };
  onLink: (siteUid: string) => void;
}

/** Nothing, unless the site is known to have no property yet. */
function LinkSite({ site, onLink }: LinkSiteProps) {
  const { site_uid: siteUid, name } = site;
  // A component of its own, so that this hook runs only when there is a site to ask about.
  const { data, error, stale } = useSite(siteUid);
  // Old or failed data could hide a property that is already linked, so the button waits for a
  // fresh answer.
  if (!data || error || stale || data.gsc_property) return null;
  return (
    <Button look="primary" arrow onClick={() => onLink(siteUid)}>
      Link Search Console for {name}
    </Button>
  );
}
