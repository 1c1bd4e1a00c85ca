import { formatInt, nullText, UNKNOWN } from '../../../components/format/figures.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { type AppStoreHalo, haloIssueCount } from './app-store-halo.ts';

export function AppStoreCard({ halo }: { halo: AppStoreHalo }) {
  const { appName, averageRating, ratingCount, hasSmartAppBanner, hasSoftwareApplicationJsonLd } = halo;
  const count = haloIssueCount(halo);
  return (
    <Section
      title={`App Store Halo: ${appName ?? 'iOS App'}`}
      actions={
        count === 0 ? (
          <StatusBadge tone="pass" label="Halo Verified" />
        ) : (
          <StatusBadge tone="warn" label={`${count} Issue(s)`} />
        )
      }
    >
      <p>
        Rating:{' '}
        {averageRating === null ? (
          <NullValue reason="No App Store rating found" />
        ) : (
          `${averageRating.toFixed(1)} ★ (${nullText(ratingCount, formatInt)} ratings)`
        )}{' '}
        · Smart App Banner: {presence(hasSmartAppBanner)} · SoftwareApplication JSON-LD:{' '}
        {presence(hasSoftwareApplicationJsonLd)}
      </p>
    </Section>
  );
}

function presence(isThere: boolean | null): string {
  return isThere === null ? UNKNOWN : isThere ? 'Present' : 'Missing';
}
