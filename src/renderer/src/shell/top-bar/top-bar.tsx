/*
 * Lays out the strip above the screens: the rail toggle, history steps, breadcrumb, palette and
 * activity buttons, and the two pills for spend and service. It reads the service status once and
 * gives both pills their part of it, so they change together when the service goes away. The rest
 * comes in as props, and the buttons only call back; the keys named in their tips are handled
 * elsewhere.
 */
import { ArrowLeft, ArrowRight, PanelLeft } from 'lucide-react';
import { shortcutLabel } from '../../components/format/shortcut-label.ts';
import { IconButton } from '../../components/pieces/button.tsx';
import { KeyCap } from '../../components/pieces/key-cap.tsx';
import { tip } from '../../components/pieces/tip.ts';
import type { SettingsGroupId } from '../../screens/settings/groups.ts';
import type { WorkspaceHistory } from '../history/use-workspace-history.ts';
import { RAIL_ID } from '../rail/left-rail.tsx';
import { useServiceStatus } from '../use-service-status.ts';
import { Breadcrumb } from './breadcrumb.tsx';
import { ServicePill } from './service-pill.tsx';
import { SpendPill } from './spend-pill.tsx';
import styles from './top-bar.module.css';

interface TopBarProps {
  history: WorkspaceHistory;
  /**
   * Decides the toggle's label and tip, which tell what a click will do, while aria-expanded tells
   * how the rail stands now.
   */
  railCollapsed: boolean;
  onToggleRail: () => void;
  /** Where the owner is, outermost first. */
  breadcrumb: readonly string[];
  onOpenPalette: () => void;
  activityOpen: boolean;
  onToggleActivity: () => void;
  onOpenSettingsGroup: (group: SettingsGroupId) => void;
}

/** Take the focus when what they opened closes, and nothing else can. */
export const PALETTE_BUTTON_ID = 'open-palette';
/**
 * The button with this id stays mounted whether the activity panel is open or not, so there is an
 * element to give the focus back to.
 */
export const ACTIVITY_BUTTON_ID = 'open-activity';

/** The strip above every screen: the way back, where one is, and how the service stands. */
export function TopBar({ history, railCollapsed, ...props }: TopBarProps) {
  // The status is undefined before the first answer. The spend pill then gets null and says that
  // the spend is unknown, while the service pill says it is checking.
  const { status } = useServiceStatus();
  const railTip = railCollapsed
    ? 'Show the names in the navigation rail'
    : 'Show icons only in the navigation rail';
  return (
    <header className={styles.bar}>
      <div className={styles.steps}>
        <IconButton
          icon={PanelLeft}
          size="small"
          label={railCollapsed ? 'Expand navigation rail' : 'Collapse navigation rail'}
          tip={`${railTip} (${shortcutLabel('\\', '+')})`}
          aria-expanded={!railCollapsed}
          aria-controls={RAIL_ID}
          onClick={props.onToggleRail}
        />
        <HistoryButtons {...history} />
      </div>
      <Breadcrumb parts={props.breadcrumb} />
      <button
        type="button"
        id={PALETTE_BUTTON_ID}
        className={`${styles.cell} ${styles.find}`}
        aria-keyshortcuts="Control+K Meta+K"
        {...tip(`Open Command & Verb Palette (${shortcutLabel('K', '+')})`)}
        onClick={props.onOpenPalette}
      >
        <span>Search sites and actions…</span>
        <KeyCap>{shortcutLabel('K')}</KeyCap>
      </button>
      <button
        type="button"
        id={ACTIVITY_BUTTON_ID}
        className={`${styles.cell} ${styles.activity}`}
        aria-keyshortcuts="Control+J Meta+J"
        aria-expanded={props.activityOpen}
        {...tip(`Open Agent Activity Tape (${shortcutLabel('J', '+')})`)}
        onClick={props.onToggleActivity}
      >
        Activity
        <KeyCap>{shortcutLabel('J')}</KeyCap>
      </button>
      <SpendPill spend={status?.spend ?? null} onOpen={() => props.onOpenSettingsGroup('spend')} />
      <ServicePill status={status} onOpen={() => props.onOpenSettingsGroup('about')} />
    </header>
  );
}

/**
 * A step that can't be made has no function, so the presence of `back` and `forward` serves both
 * as the test and as the action.
 */
function HistoryButtons({ back, forward }: WorkspaceHistory) {
  // With no step either way, as in a fresh history, there are no buttons at all. Once one step
  // exists both are drawn, and the other is disabled.
  if (!back && !forward) return null;
  // The platform is read off the label's prefix, so this depends on shortcutLabel beginning with
  // "Cmd" on a Mac.
  const onMac = shortcutLabel('').startsWith('Cmd');
  // Used twice: as the button's tip, and as the value of `disabled` when there is no step, so that
  // a disabled button still has its words. With a step to make, `disabled` is false.
  const backTip = `Back (${onMac ? 'Cmd+[' : 'Alt+Left'})`;
  const forwardTip = `Forward (${onMac ? 'Cmd+]' : 'Alt+Right'})`;
  return (
    <>
      <IconButton
        icon={ArrowLeft}
        size="small"
        label="Go back"
        tip={backTip}
        aria-keyshortcuts="Alt+ArrowLeft Meta+["
        // Not taken from under the keyboard when the last step is made.
        disabled={!back && backTip}
        onClick={() => back?.()}
      />
      <IconButton
        icon={ArrowRight}
        size="small"
        label="Go forward"
        tip={forwardTip}
        aria-keyshortcuts="Alt+ArrowRight Meta+]"
        disabled={!forward && forwardTip}
        onClick={() => forward?.()}
      />
    </>
  );
}
