/*
 * Renders the controls that act on the portfolio as a whole: switching its view, refreshing it,
 * queuing a snapshot and adding a site. It keeps no state; the props decide what appears, and
 * every press goes out through a callback. The weekly view leaves out the snapshot and the adding
 * of sites, while the other two controls depend on their own flags alone.
 */
import { Calendar, Play, Plus, RefreshCw } from 'lucide-react';
import type { RefObject } from 'react';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { Choice } from '../../components/pieces/choice.tsx';
import type { GroupChoice } from './model/portfolio-view.ts';
import styles from './portfolio-actions.module.css';
import { groupScope } from './portfolio-words.ts';

interface PortfolioActionsProps {
  isWeekly: boolean;
  onWeekly: (isWeekly: boolean) => void;
  /** There is more than one way to see the portfolio. */
  hasViews: boolean;
  /**
   * Where this is false the button is left out, not disabled.
   */
  canRefresh: boolean;
  onRefresh: () => void;
  group: GroupChoice;
  /** How many sites the group has, also hidden ones */
  groupCount: number;
  /**
   * Disables the button and changes its label, so it takes no second press while one request is
   * being queued.
   */
  isQueuing: boolean;
  /**
   * Concerns the whole group. The button therefore depends on `groupCount` and stays even when the
   * filters hide all of its sites.
   */
  onSnapshot: () => void;
  isAdding: boolean;
  /**
   * Gives the caller the button's element. It is null in the weekly view, where the button is not
   * rendered.
   */
  addButton: RefObject<HTMLButtonElement | null>;
  /**
   * Called whether or not the form is open, so the caller decides what a second press does.
   */
  onAdd: () => void;
}

/**
 * These values exist only for the control; the component turns them into the `isWeekly` boolean
 * and back.
 */
const VIEWS = [
  { value: 'sites', label: 'Sites' },
  { value: 'weekly', label: 'Weekly report', icon: Calendar },
] as const;

export function PortfolioActions({ isWeekly, isQueuing, isAdding, ...props }: PortfolioActionsProps) {
  return (
    <>
      {props.hasViews && (
        <div className={styles.views}>
          <Choice
            label="Portfolio view"
            size="large"
            options={VIEWS}
            value={isWeekly ? 'weekly' : 'sites'}
            onChange={(view) => props.onWeekly(view === 'weekly')}
            data-offline-ok=""
          />
        </div>
      )}
      {props.canRefresh && (
        <IconButton icon={RefreshCw} label="Refresh portfolio" onClick={props.onRefresh} />
      )}
      {!isWeekly && props.groupCount > 0 && (
        <div className={styles.snapshot}>
          <Button
            icon={Play}
            disabled={isQueuing}
            tip="Run a free snapshot for the whole group, including sites hidden by search, tag or health filters."
            onClick={props.onSnapshot}
          >
            <span className="clip">
              {isQueuing
                ? 'Queuing snapshot…'
                : `Snapshot ${groupScope(props.group, props.groupCount)} (US$0)`}
            </span>
          </Button>
        </div>
      )}
      {!isWeekly && (
        <Button
          ref={props.addButton}
          icon={Plus}
          // The form brings the one filled button with it.
          look={isAdding ? undefined : 'primary'}
          aria-expanded={isAdding}
          onClick={props.onAdd}
        >
          Add Site
        </Button>
      )}
    </>
  );
}
