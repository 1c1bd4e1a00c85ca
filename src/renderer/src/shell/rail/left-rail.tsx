/*
 * Draws the navigation column: the screens with their counts, the tracked sites, and below them
 * the settings, the theme and the way to the agents. It reads the service status, the portfolio
 * and the inbox counts itself, but where the owner is and which theme applies come in as props,
 * and clicks go out through callbacks. A count that isn't known yet is left out, so the entries
 * can be used before the data arrives.
 */
import { Activity, Binoculars, Inbox, Settings, Table2, Terminal } from 'lucide-react';
import { useCall } from '../../bridge/use-call.ts';
import { formatInt, plural } from '../../components/format/figures.ts';
import { BrandMark, Wordmark } from '../../components/pieces/brand.tsx';
import { Choice } from '../../components/pieces/choice.tsx';
import { Mark } from '../../components/pieces/mark.tsx';
import { tip } from '../../components/pieces/tip.ts';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import type { ThemeMode } from '../theme/theme.ts';
import { useServiceStatus } from '../use-service-status.ts';
import type { Destination } from '../whereabouts.ts';
import styles from './left-rail.module.css';
import { mcpFooterText } from './mcp-footer-text.ts';
import { RailEntry, type ScreenEntry } from './rail-entry.tsx';
import { TrackedSites } from './tracked-sites.tsx';

interface LeftRailProps {
  /** Null while none of them is on screen. */
  destination: Destination | null;
  onSelectDestination: (destination: Destination) => void;
  onOpenAgents: () => void;
  /**
   * Marked in the list of sites only while the destination is the site screen; on the others no
   * site is shown as current.
   */
  activeSiteUid: string | null;
  onSelectSite: (siteUid: string) => void;
  onAddSite: () => void;
  brandMarkSrc?: string;
  themeMode: ThemeMode;
  onChangeTheme: (mode: ThemeMode) => void;
}

/**
 * The top bar's toggle names this id in aria-controls, so both have to take it from here.
 */
export const RAIL_ID = 'app-rail';

const THEMES = [
  { value: 'light', label: 'Light', name: 'Light theme', tip: 'Use the light theme' },
  { value: 'dark', label: 'Dark', name: 'Dark theme', tip: 'Use the dark theme' },
  { value: 'system', label: 'System', name: 'System theme', tip: 'Match the system theme' },
] as const;

/** The way about the window: its screens, every site, and the settings. */
export function LeftRail({ destination, onSelectDestination, ...props }: LeftRailProps) {
  const { status } = useServiceStatus();
  // Undefined until the rows are there, which is not the same as an empty list: the portfolio
  // entry then shows no count, whereas an empty portfolio shows 0.
  const sites = usePortfolio().data?.rows;
  // Prospects are rows of the portfolio too, so they count in both entries: ten rows with three
  // prospects show 10 and 3.
  const prospects = sites?.filter(({ client_group }) => client_group === 'prospect').length ?? 0;
  // Thousands of entries can be open, and here only their counts are shown.
  const inbox = useCall(
    'inbox.list',
    { limit: 1 },
    { invalidateDomains: ['triage', 'runs', 'timeline', 'spend'] },
  );
  // The counts come beside the entries and cover more than the one entry asked for. Zeros stand in
  // until the first answer, which hides the badge. One open entry of high urgency is enough to
  // turn on the alert.
  const { high: urgent, total: open } = inbox.data?.counts.open ?? { high: 0, total: 0 };
  // Gives an entry the two props that depend on where the owner is. The settings entry in the
  // footer uses it as well, so all of them mark the current place alike.
  const to = (place: Destination) => ({
    current: place === destination,
    onSelect: () => onSelectDestination(place),
  });
  // The order of the keys is the order on screen. The type asks for an entry for every destination
  // but settings, so a new destination won't compile until it is added here. Where a count is
  // zero, the `&&` yields false, which React doesn't draw and withCount leaves out.
  const screens: Record<Exclude<Destination, 'settings'>, ScreenEntry> = {
    inbox: {
      icon: Inbox,
      name: 'Inbox',
      hint: withCount(
        'Inbox: what needs you across every site',
        open > 0 && plural(open, 'entry', 'entries'),
      ),
      count: open > 0 && <Count value={open} alert={urgent > 0} />,
    },
    portfolio: {
      icon: Table2,
      name: 'Portfolio',
      hint: withCount(
        'Portfolio: every site in one table',
        sites !== undefined && plural(sites.length, 'site'),
      ),
      count: sites && <Count value={sites.length} />,
    },
    site: { icon: Activity, name: 'Site', hint: 'Site: one site over time' },
    prospects: {
      icon: Binoculars,
      name: 'Prospects',
      hint: withCount(
        'Prospects: teardowns for sites you do not manage yet',
        prospects > 0 && plural(prospects, 'prospect'),
      ),
      count: prospects > 0 && <Count value={prospects} />,
    },
  };
  const mcp = mcpFooterText(status);
  return (
    <nav id={RAIL_ID} className={styles.rail} aria-label="Primary navigation" data-tips="beside">
      <div className={styles.brand}>
        <BrandMark size={24} src={props.brandMarkSrc} />
        <Wordmark />
      </div>
      <nav aria-label="Main" className={styles.main}>
        {Object.entries(screens).map(([place, entry]) => (
          <RailEntry key={place} {...to(place as Destination)} {...entry} />
        ))}
      </nav>
      <TrackedSites
        currentUid={destination === 'site' ? props.activeSiteUid : null}
        onSelectSite={props.onSelectSite}
        onAddSite={props.onAddSite}
      />
      <footer>
        <RailEntry {...to('settings')} icon={Settings} name="Settings" />
        <div className={styles.theme}>
          <Choice
            label="Appearance"
            options={THEMES}
            value={props.themeMode}
            onChange={props.onChangeTheme}
          />
        </div>
        <button
          type="button"
          className={`${styles.entry} ${styles.agents}`}
          aria-label={`Agents and MCP, ${mcp}`}
          {...tip(`Agents and MCP · ${mcp}`)}
          onClick={props.onOpenAgents}
        >
          <Terminal data-running={status?.mcpRunning} />
          <span className={styles.name}>
            <b className="strong">Agents and MCP</b>
            <span className="small num">{mcp}</span>
          </span>
        </button>
      </footer>
    </nav>
  );
}

/** An alert stays visible when the rail shows icons only. */
function Count({ value, alert = false }: { value: number; alert?: boolean }) {
  // The alert mark stands outside the count's own span, so that the styles can hide the number and
  // keep the mark.
  return (
    <>
      <span className={styles.count} data-alert={alert}>
        {formatInt(value)}
      </span>
      {alert && (
        <span className={styles.alert}>
          <Mark shape="high" />
        </span>
      )}
    </>
  );
}

/**
 * With the count "3 sites", the hint "Portfolio" becomes "Portfolio (3 sites)"; with false it
 * comes back unchanged.
 */
function withCount(hint: string, count: string | false): string {
  return count ? `${hint} (${count})` : hint;
}
