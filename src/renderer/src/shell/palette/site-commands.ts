/*
 * Turns the list of sites into palette commands: one for each lens that a site has, and one for
 * each of a fixed set of workflows. Both builders put the current site first, then give each
 * command its words and a callback that hands the site and lens back to the caller. Nothing is
 * kept between calls, so the list must be built again when the sites or the current one change.
 */
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { SITE_LENS_TITLES, siteLenses } from '../../screens/site/site-lenses.ts';
import type { PaletteCommand } from './palette-command.ts';

export type PaletteSite = Pick<
  PortfolioRow,
  'site_uid' | 'name' | 'slug' | 'domain' | 'has_gbp' | 'has_local_grid'
>;

/** What the owner goes to a lens for, in words that its title lacks */
const LENS_KEYWORDS: Readonly<Record<InboxSiteLens, string>> = {
  timeline: 'releases verdicts',
  history:
    'history date compare dates time travel checkpoint SEO AEO GEO organic AI citations stats watchlist keywords experiments',
  opportunities: 'opportunity radar findings queries pages',
  investigation: 'investigation trace decline lost clicks competing pages queries releases',
  work_orders: 'work order changes',
  reports: 'report client export pdf publish',
  ai: 'ai visibility chatgpt gemini',
  local: 'maps grid business profile',
};

/**
 * The focus goes into the command's id, so no two workflows may share one. Lenses may repeat, as
 * opportunities does.
 */
interface Workflow {
  lens: InboxSiteLens;
  focus: string;
  label: string;
  keywords: string;
}

/** Quick ways to one section of a lens. None of them runs anything. */
const WORKFLOWS: readonly Workflow[] = [
  {
    lens: 'opportunities',
    focus: 'impact-simulator',
    label: 'SEO Impact Simulator',
    keywords: 'simulate model positions estimate clicks radar',
  },
  {
    lens: 'reports',
    focus: 'weekly-report',
    label: 'Weekly intelligence report',
    keywords: 'digest schedule Monday export',
  },
  {
    lens: 'timeline',
    focus: 'page-changes',
    label: 'Review page changes',
    keywords: 'history compare title heading links timeline detected',
  },
  {
    lens: 'opportunities',
    focus: 'competitor-history',
    label: 'Competitor history',
    keywords: 'review competitor intelligence compare rivals changes ranking',
  },
  {
    lens: 'work_orders',
    focus: 'verification-trail',
    label: 'Verification trail',
    keywords: 'verify agent work orders fix deployment live checks verdict',
  },
  {
    lens: 'ai',
    focus: 'citation-history',
    label: 'AI citation history',
    keywords: 'compare chatgpt gemini answers mentions citations visibility',
  },
  {
    lens: 'reports',
    focus: 'agency-branding',
    label: 'Agency branding',
    keywords: 'white label logo accent footer weekly monthly pitch',
  },
];

/** The lenses of every site: those of the current one at once, the others for who searches. */
export function siteLensCommands(
  sites: readonly PaletteSite[],
  currentSiteUid: string | null,
  openLens: (siteUid: string, lens: InboxSiteLens) => void,
): PaletteCommand[] {
  return currentFirst(sites, currentSiteUid).flatMap((site) => {
    const { site_uid, name, slug, domain } = site;
    const isCurrent = site_uid === currentSiteUid;
    // The current site's ids leave out its uid, so they stay the same whichever site is current.
    // With site a current, its reports lens is lens-current-reports, while that of site b is
    // lens-b-reports.
    return siteLenses(site).map((lens) => ({
      id: isCurrent ? `lens-current-${lens}` : `lens-${site_uid}-${lens}`,
      group: 'Lenses' as const,
      keywords: `${LENS_KEYWORDS[lens]} ${name} ${slug} ${domain}`,
      ...wordsFor(site, isCurrent, SITE_LENS_TITLES[lens]),
      run: () => openLens(site_uid, lens),
    }));
  });
}

/** The same for the quick ways into a lens. */
export function siteWorkflowCommands(
  sites: readonly PaletteSite[],
  currentSiteUid: string | null,
  open: (siteUid: string, lens: InboxSiteLens, focus: string) => void,
): PaletteCommand[] {
  return currentFirst(sites, currentSiteUid).flatMap((site) =>
    WORKFLOWS.map(({ lens, focus, label, keywords }) => ({
      id: `workflow-${focus}-${site.site_uid}`,
      group: 'Quick access' as const,
      keywords: `${keywords} ${site.slug} ${site.domain}`,
      ...wordsFor(site, site.site_uid === currentSiteUid, label),
      run: () => open(site.site_uid, lens, focus),
    })),
  );
}

/**
 * Filtering twice keeps the order within each part: [a, b, c] with b current becomes [b, a, c].
 * With null, or a uid that isn't listed, the order stays as it was.
 */
function currentFirst(sites: readonly PaletteSite[], currentSiteUid: string | null): PaletteSite[] {
  const isCurrent = ({ site_uid }: PaletteSite) => site_uid === currentSiteUid;
  return [...sites.filter(isCurrent), ...sites.filter((site) => !isCurrent(site))];
}

/**
 * Another site's commands need its name in front to be told apart, and are marked searchOnly. For
 * a site named Shop, the label Reports becomes Shop › Reports with the domain as hint; for the
 * current site it stays Reports, with Shop as hint.
 */
function wordsFor({ name, domain }: PaletteSite, isCurrent: boolean, label: string) {
  return isCurrent ? { label, hint: name } : { label: `${name} › ${label}`, hint: domain, searchOnly: true };
}
