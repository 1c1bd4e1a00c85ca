/*
 * Draws one release as a card: its name and facts, the evidence for its verdict, the figures
 * before and after, and a footer to freeze or sign off. Whether the sign-off buttons appear
 * follows from the signature and the evidence source, and each button goes through useSignOff,
 * which asks by way of the confirm handed in. ReleaseFigures puts a reason wherever a number is
 * missing, so a release without metrics still shows its full set of figures.
 */
import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ReleaseCard as Release } from '#bridge/records/release-card.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { formatInt, formatPosition } from '../../../../components/format/figures.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { FreezeButton } from './freeze-button.tsx';
import styles from './release-list.module.css';
import { OWNER_VERDICTS, useSignOff } from './use-sign-off.ts';
import { VerdictEvidence } from './verdict-evidence.tsx';

interface ReleaseCardProps {
  release: Release;
  /**
   * Comes from the list, which renders the dialog that belongs to it; a card renders none itself.
   */
  confirm: Confirm;
}

/** One release: why it has its verdict to the left, how much changed to the right. */
export function ReleaseCard({ release, confirm }: ReleaseCardProps) {
  // Bound once per card; the release and the verdict are given on the click.
  const signOff = useSignOff(confirm);
  const { label, release_date, commit_sha, affected_prefixes, verdict_signed_at: signedAt } = release;
  // One that was signed before all its days were in can be confirmed, which also opens its pages to new investigations.
  const isOpen = !signedAt || release.metrics?.evidenceSource === 'reevaluated';
  // A release without a commit gives undefined here and one without prefixes an empty string. The
  // filter at the place of use drops both, so no stray separator is left between the facts.
  const facts = [formatCalendarDate(release_date), commit_sha?.slice(0, 7), affected_prefixes.join(', ')];
  return (
    <article className={styles.release} data-focus={inboxFocus.release(release.id)}>
      <header>
        <div>
          <h3>{label}</h3>
          <p className="mono muted">{facts.filter(Boolean).join(' · ')}</p>
        </div>
        <StatusBadge {...verdictMeta(release.verdict)} />
      </header>
      <VerdictEvidence release={release} />
      <ReleaseFigures metrics={release.metrics} />
      <footer>
        <FreezeButton release={release} />
        {signedAt && (
          <span className={styles.signed}>
            <Check />
            Signed {formatTimestamp(signedAt)}
          </span>
        )}
        {isOpen && (
          <span className={styles.signed}>
            Sign off:
            <span className={styles.calls}>
              {OWNER_VERDICTS.map((verdict) => (
                <Button key={verdict} size="small" onClick={() => signOff(release, verdict)}>
                  {verdictMeta(verdict).label}
                </Button>
              ))}
            </span>
          </span>
        )}
      </footer>
    </article>
  );
}

/**
 * Takes metrics that may be null: the optional chaining below then gives undefined for each value,
 * and each figure shows its own reason.
 */
function ReleaseFigures({ metrics }: Pick<Release, 'metrics'>) {
  // The check is for a number, not for truthiness, because 0 clicks or a change of 0 is a real
  // result and must be formatted. Null and undefined both lead to the reason.
  const figure = (value: number | null | undefined, format: (value: number) => ReactNode, reason: string) =>
    typeof value === 'number' ? format(value) : <NullValue reason={reason} />;
  const noPosition = 'No impressions in the window';
  return (
    <dl className={styles.figures}>
      <div>
        <dt>Pre → Post Clicks</dt>
        <dd>
          {figure(metrics?.preClicks, formatInt, 'Waiting GSC final data')} <i>→</i>{' '}
          {figure(metrics?.postClicks, formatInt, 'Waiting GSC final lag')}
        </dd>
      </div>
      <div>
        <dt>Click Delta</dt>
        <dd>{figure(metrics?.clicksDeltaPct, clickDelta, 'Insufficient post-release final days')}</dd>
      </div>
      <div>
        <dt>Avg Position</dt>
        <dd>
          {figure(metrics?.prePosition, formatPosition, noPosition)} <i>→</i>{' '}
          {figure(metrics?.postPosition, formatPosition, noPosition)}
        </dd>
      </div>
    </dl>
  );
}

/**
 * Takes a number that is a percentage already: 12.34 becomes "+12.3%" and -5 becomes "-5.0%". A
 * plus has to be added by hand, while the minus comes with the number. The sign is judged before
 * rounding, so 0.04 reads "+0.0%" and still has the look of a rise.
 */
function clickDelta(percent: number): ReactNode {
  const look = percent > 0 ? 'up' : percent < 0 ? 'down' : 'muted';
  return (
    <span className={look}>
      {percent > 0 && '+'}
      {percent.toFixed(1)}%
    </span>
  );
}
