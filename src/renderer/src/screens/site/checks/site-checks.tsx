import { Button } from '../../../components/pieces/button.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import type { LensProps } from '../lenses.ts';
import { useAppStoreCheck } from './use-app-store-check.ts';
import { useSiteCrawl } from './use-site-crawl.ts';

/** The free checks that bring findings about a site's own pages. */
export function SiteChecks({ siteUid }: LensProps) {
  const { data: site } = useSite(siteUid);
  const crawl = useSiteCrawl(siteUid);
  const appStore = useAppStoreCheck(siteUid);
  return (
    <>
      <Button look="quiet" disabled={crawl.isBusy && 'The site is being crawled.'} onClick={crawl.crawl}>
        {crawl.isBusy ? 'Crawling…' : 'Crawl the site (US$0)'}
      </Button>
      {site?.client_group === 'own_app' && (
        <Button
          look="quiet"
          disabled={appStore.isBusy && 'The App Store is being asked.'}
          onClick={appStore.check}
        >
          App Store Halo (US$0)
        </Button>
      )}
    </>
  );
}
