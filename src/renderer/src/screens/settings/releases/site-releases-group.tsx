import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { verdictMeta } from '../../../components/format/labels.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { useReleases } from '../../../components/site/site-queries.ts';
import { useToggleFreeze } from '../../../components/site/use-toggle-freeze.ts';
import type { SiteGroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import styles from './site-releases-group.module.css';

const FREEZE_WORDS = {
  failed: 'Could not change the freeze.',
  lifted: (label: string) => `Lifted the freeze on “${label}”.`,
};

/** Every release of a site, and whether its pages are kept as they are until it is read back. */
export function SiteReleasesGroup({ siteUid }: SiteGroupProps) {
  const releases = useReleases(siteUid);
  const toggleFreeze = useToggleFreeze(FREEZE_WORDS);
  return (
    <>
      <UnreadableNotices items={[{ what: 'the releases', query: releases }]} />
      <Section level={3} title="Releases and page freezes">
        <Table
          label="Releases and freezes"
          density="tall"
          rows={releases.data?.releases ?? []}
          rowKey={({ id }) => String(id)}
          rowProps={({ id }) => ({ 'data-focus': inboxFocus.release(id) })}
          instead={emptyListText(
            releases,
            'The releases could not be read.',
            'Loading the releases…',
            'No releases logged for this site. Use Site › Timeline & Verdicts to log a release.',
          )}
          columns={[
            { id: 'date', heading: 'Date', width: 90, cell: releaseDay },
            {
              id: 'label',
              heading: 'Label',
              least: 140,
              cell: ({ label }) => <b className="strong">{label}</b>,
            },
            {
              id: 'prefixes',
              heading: 'Prefixes',
              least: 102,
              cell: ({ affected_prefixes }) => (
                <span className={`mono ${styles.prefixes}`}>{affected_prefixes.join(', ') || '/'}</span>
              ),
            },
            { id: 'freeze', heading: 'Freeze', width: 114, cell: (release) => <Freeze {...release} /> },
            { id: 'verdict', heading: 'Verdict', width: 114, cell: (release) => <Verdict {...release} /> },
            {
              id: 'action',
              heading: 'Action',
              figure: true,
              width: 128,
              cell: (release) => {
                const action = release.frozen ? 'Unfreeze pages' : 'Freeze pages';
                const day = formatCalendarDate(release.release_date);
                return (
                  <Button
                    size="small"
                    aria-label={`${action} for ${release.label} (${day})`}
                    onClick={() => toggleFreeze(release)}
                  >
                    {action}
                  </Button>
                );
              },
            },
          ]}
        />
      </Section>
    </>
  );
}

/** When a merged change went live isn't known until somebody says so. */
function releaseDay({ awaitingDeployment, release_date }: ReleaseCard): string {
  return awaitingDeployment ? 'Unconfirmed' : formatCalendarDate(release_date);
}

function Freeze({ freeze_active, frozen, post_crawl_read_date: end }: ReleaseCard) {
  if (!freeze_active) return 'Lifted';
  if (!frozen) return `Ended ${formatCalendarDate(end)}`;
  const label = end ? `Until ${formatCalendarDate(end)}` : 'On, no end date';
  return (
    <div className={styles.state}>
      <StatusBadge tone="warn" icon="freeze" label={label} />
    </div>
  );
}

function Verdict({ awaitingDeployment, verdict }: ReleaseCard) {
  const badge = awaitingDeployment
    ? ({ tone: 'warn', label: 'Awaiting deployment' } as const)
    : verdictMeta(verdict);
  return (
    <div className={styles.state}>
      <StatusBadge {...badge} />
    </div>
  );
}
