/*
 * Shows the loaded open entries by priority and by site, and lets both be pressed as filters. The
 * chosen filters come from the caller and go back through two callbacks; the only state here is
 * the priority being previewed, which the plot favours over the chosen one. The counts don't
 * shrink with the filters, so the other choices stay visible and can be pressed while one is
 * active.
 */
import { useState } from 'react';
import type { TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { Mark } from '../../../components/pieces/mark.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { SiteAvatar } from '../../../components/site/site-avatar.tsx';
import styles from './inbox-overview.module.css';
import { PRIORITY_LABELS, type PriorityCounts, priorityWords } from './priorities.ts';
import { PriorityPlot } from './priority-plot.tsx';
import type { SiteInInbox } from './sites-in-inbox.ts';

interface InboxOverviewProps {
  /** How many of all loaded entries have each priority, whatever the Inbox is filtered by. */
  counts: PriorityCounts;
  /** The sites of the same entries, the busiest first. */
  sites: readonly SiteInInbox[];
  /** There are more open entries than were loaded. */
  partial: boolean;
  /** The Inbox is filtered by anything. */
  filtered: boolean;
  severity: TriageSeverity | 'all';
  /** Empty for the workspace, null for all. */
  siteFilter: string | null;
  /**
   * Called with 'all' to lift the filter.
   */
  onPriority: (priority: TriageSeverity | 'all') => void;
  /**
   * Called with null to lift the filter; the empty string chooses the workspace.
   */
  onSite: (uid: string | null) => void;
}

/** What is open, by priority and by site. Both also filter the queue beside it. */
export function InboxOverview({ counts, sites, ...props }: InboxOverviewProps) {
  const { partial, filtered, severity, siteFilter, onPriority, onSite } = props;
  /** Pointed at, or focused */
  const [preview, setPreview] = useState<TriageSeverity | null>(null);

  // Each button is a toggle: pressing the active priority goes back to all. Pointer and keyboard
  // focus set the same preview, and leaving by either ends it.
  const priority = (value: TriageSeverity) => (
    <button
      key={value}
      type="button"
      aria-pressed={severity === value}
      onClick={() => {
        // The pointer still rests on the button after a click. Without this the preview would go
        // on covering the new choice, most visibly when the press has just lifted the filter.
        setPreview(null);
        onPriority(severity === value ? 'all' : value);
      }}
      onPointerEnter={() => setPreview(value)}
      onPointerLeave={() => setPreview(null)}
      onFocus={() => setPreview(value)}
      onBlur={() => setPreview(null)}
    >
      <Mark shape={value} />
      {PRIORITY_LABELS[value]}
      <b className="num">{formatInt(counts[value])}</b>
    </button>
  );
  // The bars stand on one line, however many digits follow them.
  const widest = `${formatInt(sites[0]?.total ?? 0).length}ch`;
  // Bars share one scale, set by the first site: if that has 40 entries, 10 of one priority here
  // fill 25%. This relies on the busiest site coming first, or a bar could pass 100%. A priority
  // without entries gets no segment. The function runs only for members of `sites`, so there is a
  // first one.
  const site = ({ uid, name, ...own }: SiteInInbox) => (
    <button
      key={uid}
      type="button"
      aria-pressed={siteFilter === uid}
      onClick={() => onSite(siteFilter === uid ? null : uid)}
      {...tip(`${name} · ${priorityWords(own)}`)}
    >
      <SiteAvatar siteUid={uid} name={name} size={22} />
      <span className="clip">{name}</span>
      <span className={styles.bar}>
        {PRIORITIES.filter((value) => own[value] > 0).map((value) => (
          <span
            key={value}
            data-priority={value}
            style={{ width: `${(100 * own[value]) / sites[0]!.total}%` }}
          />
        ))}
      </span>
      <b className="num" style={{ minWidth: widest }}>
        {formatInt(own.total)}
      </b>
    </button>
  );

  // With a filter set, the title points out that the counts still cover all open items. If only
  // part was loaded that would be untrue, so the title stays plain and a line tells how many
  // entries were counted.
  return (
    <aside className={styles.overview} aria-label="Open inbox breakdown" data-offline-ok="">
      <Section
        title={filtered && !partial ? 'All open items' : 'Priority'}
        actions={
          <LinkButton aria-pressed={severity === 'all'} onClick={() => onPriority('all')}>
            All priorities
          </LinkButton>
        }
      >
        {partial && <p className="small muted">First {counts.total} open entries</p>}
        <PriorityPlot counts={counts} highlight={preview ?? severity} />
        <div role="group" aria-label="Filter by severity" className={styles.choices}>
          {PRIORITIES.map(priority)}
        </div>
      </Section>
      {sites.length > 0 && (
        <Section
          title="By site"
          actions={
            <LinkButton aria-pressed={siteFilter === null} onClick={() => onSite(null)}>
              All sites
            </LinkButton>
          }
        >
          <div role="group" aria-label="Filter by site" className={styles.choices}>
            {sites.map(site)}
          </div>
        </Section>
      )}
    </aside>
  );
}
