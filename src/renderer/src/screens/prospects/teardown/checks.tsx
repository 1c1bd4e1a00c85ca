/*
 * Shows what the teardown form will look at and lets the user narrow it to the free look or pick
 * the speed of the paid checks. It keeps no state: the choices come from the form's values and go
 * back through change, which also drops a price already shown. The login state decides the
 * wording, the link to the spend settings and whether the free-only box appears. The speeds follow
 * includePaid instead, which needs both a login and an unticked box.
 */
import { LinkButton } from '../../../components/pieces/button.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import styles from './checks.module.css';
import type { Teardown } from './use-teardown.ts';

interface ChecksProps extends Pick<Teardown, 'values' | 'change' | 'includePaid'> {
  /** Undefined until it is known. */
  dfsConfigured: boolean | undefined;
  /**
   * Matters only while dfsConfigured is undefined: it tells a failed read from one still under
   * way.
   */
  isUnread: boolean;
  /**
   * Without this handler the link to add the login is left out, even when the login is known to be
   * missing.
   */
  onOpenSpendSettings?: (() => void) | undefined;
}

/**
 * The const assertion keeps each mode as a literal type, so change accepts it as 'queued' or
 * 'live'. TeardownPrice writes the same two names itself, so rename them in both places.
 */
const SPEEDS = [
  { mode: 'queued', name: 'Budget Queued', takes: '5–20 min' },
  { mode: 'live', name: 'Fast Live', takes: 'About 90 s' },
] as const;

/** What is looked at, and what of it costs money. */
export function Checks({ values, change, includePaid, ...props }: ChecksProps) {
  const { dfsConfigured, isUnread, onOpenSpendSettings } = props;
  // The speed group is hidden, not unmounted. The mode is in the form's values either way, so a
  // chosen 'live' is still chosen after the free-only box is ticked and unticked.
  return (
    <section className={styles.checks} aria-label="Checks">
      <h3 className="head">Checks</h3>
      <div className={styles.check}>
        <h4 className="strong">Free look</h4>
        <span className="num">US$0</span>
        <p>
          Home page, title, main heading, robots.txt and mobile PageSpeed when available. Includes a one-page
          pitch.
        </p>
      </div>
      <div className={styles.check}>
        <h4 className="strong">Search and Maps (paid)</h4>
        <p>{paidStatus(dfsConfigured, isUnread)}</p>
        {dfsConfigured === false && onOpenSpendSettings && (
          <LinkButton arrow onClick={onOpenSpendSettings}>
            Add the DataForSEO login
          </LinkButton>
        )}
      </div>
      {dfsConfigured && (
        <Checkbox
          label="Run the free look only (US$0)"
          checked={values.isFreeLookOnly}
          onChange={(isFreeLookOnly) => change({ isFreeLookOnly })}
        />
      )}
      <div
        role="radiogroup"
        aria-label="Speed and price of the paid checks"
        className={styles.speeds}
        hidden={!includePaid}
      >
        {SPEEDS.map(({ mode, name, takes }) => (
          <label key={mode}>
            <input
              type="radio"
              name="teardown-speed"
              className="unseen"
              checked={values.mode === mode}
              onChange={() => change({ mode })}
            />
            <span className="strong">{name}</span> <span className="small muted">{takes}</span>
          </label>
        ))}
      </div>
    </section>
  );
}

function paidStatus(dfsConfigured: boolean | undefined, isUnread: boolean): string {
  if (dfsConfigured) {
    return 'DataForSEO checks local results and AI Overview citations. Maps needs a centre point. Live checks cost more than queued checks.';
  }
  // Compared with false because undefined means not known yet, and that case needs its own words
  // below.
  if (dfsConfigured === false) return 'Only the free look runs.';
  return isUnread
    ? 'Could not check the DataForSEO login. Only the free look runs.'
    : 'Checking whether DataForSEO is set up…';
}
