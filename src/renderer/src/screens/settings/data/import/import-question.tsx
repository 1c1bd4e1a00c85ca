import type { BridgeResult } from '#bridge/bridge-types.ts';
import { plural } from '../../../../components/format/figures.ts';
import type { ConfirmRequest } from '../../../../components/pieces/confirm-dialog.tsx';
import type { GroupPicks } from './import-text.ts';

/** Asked before anything is written: what comes in, and what changes. */
export function importQuestion(
  { newSites, existingSites }: Pick<BridgeResult<'settings.importLegacy'>, 'newSites' | 'existingSites'>,
  { groups, ticked }: { groups: GroupPicks; ticked: ReadonlySet<string> },
  seoRoot: string,
): ConfirmRequest {
  const custom = newSites.filter(({ slug, groupFrom }) => groupFrom === 'none' && !groups[slug]);
  const updated = existingSites.filter(({ siteUid }) => ticked.has(siteUid));
  const untouched = existingSites.length - updated.length;
  return {
    tone: 'caution',
    title: 'Import the old portfolio?',
    confirmLabel: 'Import',
    cancelLabel: 'Not now',
    body: (
      <>
        <p>
          Adds {plural(newSites.length, 'new site')}, with their releases, spend history and keyword figures,
          from <span className="mono">{seoRoot}</span>.
        </p>
        {custom.length > 0 && (
          <p>
            {names(custom)}
            {custom.length === 1
              ? ' has no group in the old portfolio and is added as Custom.'
              : ' have no group in the old portfolio and are added as Custom.'}
          </p>
        )}
        {updated.length > 0 && (
          <p>
            Updates {names(updated)} from the old portfolio: the settings listed in the preview are replaced.
            Their code folders are kept.
          </p>
        )}
        <p>{rest(untouched, updated.length)}</p>
      </>
    ),
  };
}

function names(sites: readonly { name: string }[]): string {
  return sites.map(({ name }) => name).join(', ');
}

function rest(untouched: number, updated: number): string {
  if (untouched === 1) return '1 site already here is left exactly as it is.';
  if (untouched > 1) return `${untouched} sites already here are left exactly as they are.`;
  return updated === 0 ? 'No site already here is changed.' : 'No other site already here is changed.';
}
