/*
 * Builds the palette's commands from the current state of the window: checks to run, general
 * actions, ways to screens and settings, and the quick ways and lenses of the sites. Each command
 * is a plain object whose run closes over the frame it was built from, so the list has to be
 * rebuilt when that state changes. Most commands only navigate; two start a job on the service
 * directly. The ids also steer the choice of icon and serve as element ids in the list.
 */
import { WORKSPACE_SCREENS } from '#shared/inbox/inbox-vocabulary.ts';
import { invoke } from '../../bridge/invoke.ts';
import { plural } from '../../components/format/figures.ts';
import { shortcutLabel } from '../../components/format/shortcut-label.ts';
import { SETTINGS_GROUPS } from '../../screens/settings/groups.ts';
import type { ThemeMode } from '../theme/theme.ts';
import type { Places } from '../use-whereabouts.ts';
import type { PaletteCommand } from './palette-command.ts';
import { type PaletteSite, siteLensCommands, siteWorkflowCommands } from './site-commands.ts';

interface Frame {
  places: Pick<Places, 'navigate' | 'openSite' | 'openSettings' | 'openTarget' | 'change'>;
  sites: readonly PaletteSite[];
  /**
   * When undefined, checks that need a site lead to the portfolio instead, and the snapshot covers
   * all sites.
   */
  activeSite: PaletteSite | undefined;
  /** The palette on screen */
  theme: 'dark' | 'light';
  onChangeTheme: (mode: ThemeMode) => void;
  activityOpen: boolean;
  onToggleActivity: () => void;
  isRailCollapsed: boolean;
  onToggleRail: () => void;
  onAddSite: () => void;
  onOpenSetup: () => void;
}

/**
 * The badge text is searched as well, so typing "us$0" lists the free commands.
 */
const FREE = { costBadge: 'US$0', costTone: 'free' } as const;
const PRICED = { costBadge: 'Priced before it runs', costTone: 'paid' } as const;

/** Everything that the command palette offers besides the sites themselves. */
export function paletteActions(frame: Frame): PaletteCommand[] {
  const { places, sites, activeSite } = frame;
  const activeUid = activeSite?.site_uid ?? null;
  // The order here counts only within a group, since paletteSections arranges the groups
  // themselves.
  return [
    ...checks(frame),
    ...actions(frame),
    ...ways(frame),
    ...siteWorkflowCommands(sites, activeUid, (siteUid, lens, focus) => {
      // The setup guide is closed along with the move, so that it does not stay open over the
      // target.
      places.change({ setupOpen: false });
      places.openTarget({ view: 'site', siteUid, lens, focus });
    }),
    ...siteLensCommands(sites, activeUid, places.openSite),
  ];
}

function checks({ places, activeSite }: Frame): PaletteCommand[] {
  const group = 'Verbs';
  // With Acme active, "Check the live page" becomes "Check the live page (Acme)", which also makes
  // it findable by the site's name.
  const named = (label: string) => (activeSite ? `${label} (${activeSite.name})` : label);
  // Returns the handler rather than navigating at once. These entries start nothing: they open the
  // lens where the check can be run.
  const openLens = (lens: 'work_orders' | 'local') => () =>
    activeSite ? places.openSite(activeSite.site_uid, lens) : places.navigate('portfolio');
  return [
    {
      id: 'verb-snap-all',
      group,
      label: activeSite ? named('Run Free Snapshot') : 'Run Free Snapshot for All Sites',
      ...FREE,
      // The label and the request depend on the same condition: one site by its uid, or the group
      // "all".
      run: () =>
        unfollowed(invoke('runs.snapshot', activeSite ? { siteUid: activeSite.site_uid } : { group: 'all' })),
    },
    {
      id: 'verb-canary',
      group,
      label: named('Check the live page'),
      ...FREE,
      run: openLens('work_orders'),
    },
    {
      id: 'verb-create-wo',
      group,
      label: named('Create Work Order'),
      hint: 'w',
      ...FREE,
      run: openLens('work_orders'),
    },
    {
      id: 'verb-grid-7x7',
      group,
      label: named('Run 7×7 Geo-Grid'),
      ...PRICED,
      run: openLens('local'),
    },
    {
      id: 'verb-prospect-teardown',
      group,
      label: 'Run Prospect Teardown',
      ...PRICED,
      run: () => places.navigate('prospects'),
    },
    {
      id: 'verb-collect-pending',
      group,
      label: 'Collect finished DataForSEO results',
      ...FREE,
      run: () =>
        unfollowed(invoke('runs.dfs', { command: 'collect_pending', mode: 'queued', dryRun: false })),
    },
  ];
}

/** What becomes of a job shows in the settings, with all the others. */
function unfollowed(call: Promise<unknown>): void {
  // Nobody awaits these calls, so without the catch a failed one would surface as an unhandled
  // rejection.
  call.catch(() => {});
}

function actions(frame: Frame): PaletteCommand[] {
  const group = 'Actions';
  // The command names the theme it leads to, not the current one: in the dark theme the label
  // offers light, and run passes "light".
  const otherTheme = frame.theme === 'dark' ? 'light' : 'dark';
  return [
    {
      id: 'act-toggle-theme',
      group,
      label: `Switch to the ${otherTheme} theme`,
      hint: otherTheme === 'light' ? 'Light' : 'Dark',
      run: () => frame.onChangeTheme(otherTheme),
    },
    {
      id: 'act-toggle-activity',
      group,
      label: frame.activityOpen ? 'Close Agent Activity Tape' : 'Open Agent Activity Tape & Approvals',
      hint: shortcutLabel('J', '+'),
      run: frame.onToggleActivity,
    },
    { id: 'act-add-site', group, label: 'Add Site', keywords: 'new domain portfolio', run: frame.onAddSite },
    { id: 'act-open-setup', group, label: 'Open the Setup Guide', run: frame.onOpenSetup },
  ];
}

function ways({ places, sites, isRailCollapsed, onToggleRail }: Frame): PaletteCommand[] {
  const group = 'Navigation';
  // Keyed by the screens in the shared list, so a screen added there does not compile until it has
  // a label here.
  const screens: Record<(typeof WORKSPACE_SCREENS)[number], Omit<PaletteCommand, 'id' | 'group' | 'run'>> = {
    inbox: { label: 'Open Triage Inbox', hint: 'Home' },
    portfolio: {
      label: 'Open portfolio dashboard',
      hint: plural(sites.length, 'site'),
      keywords: 'overview executive trend table',
    },
    prospects: { label: 'Open Prospects Teardowns', hint: 'No-GSC' },
  };
  // The first screen is taken out by position, so WORKSPACE_SCREENS has to begin with the inbox.
  // That lets the opportunities entry stand directly after it and before the other screens.
  const [inbox, ...others] = WORKSPACE_SCREENS.map((screen) => ({
    ...screens[screen],
    id: `nav-${screen}`,
    group: group as 'Navigation',
    run: () => places.navigate(screen),
  }));
  // Entries keep this order within Navigation when nothing is typed. The rail toggle is listed
  // here by its group, although its id begins with "act".
  return [
    inbox!,
    {
      id: 'nav-opportunity-inbox',
      group,
      label: 'Review opportunities',
      keywords: 'opportunity inbox watch confidence evidence next best action weekly priority',
      // Opens the Inbox with the focus for which OpenScreen also passes an opportunity nonce.
      run: () => {
        places.change({ setupOpen: false });
        places.openTarget({ view: 'inbox', focus: 'opportunity-inbox' });
      },
    },
    ...others,
    ...SETTINGS_GROUPS.map(({ id, title, scope, keywords }) => ({
      id: `nav-settings-${id}`,
      group: group as 'Navigation',
      label: `Settings: ${title}`,
      hint: scope === 'site' ? 'This site' : undefined,
      keywords,
      run: () => places.openSettings(id),
    })),
    {
      id: 'act-toggle-rail',
      group,
      label: isRailCollapsed ? 'Expand Navigation Rail' : 'Collapse Navigation Rail',
      hint: shortcutLabel('\\', '+'),
      run: onToggleRail,
    },
  ];
}
