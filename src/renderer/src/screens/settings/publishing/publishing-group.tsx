import { Send, Trash2 } from 'lucide-react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import type { GroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { PublishTargetForm } from './publish-target-form.tsx';
import styles from './publishing-group.module.css';

type Target = BridgeResult<'publishTargets.list'>['targets'][number];

/** Where client reports can be published, and whose. */
export function PublishingGroup({ siteUid }: GroupProps) {
  const targets = useCall('publishTargets.list', {}, { invalidateDomains: ['sites'] });
  const sites = usePortfolio().data?.rows ?? [];
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const removal = useAct('Could not remove publish target.', { on: 'removed publish target' });

  async function remove({ id, name }: Target) {
    const isSure = await confirm({
      title: `Delete the publish target “${name}”?`,
      body: `Reports can no longer be published to “${name}”, and its saved key is removed from the system keyring. A target that still holds live report links cannot be deleted: unpublish those reports first.`,
      irreversible: 'To publish there again, add the target and its key again.',
      confirmLabel: 'Delete target',
    });
    if (!isSure) return;
    await removal.run(async () => {
      await invoke('publishTargets.delete', { id });
      notices.tell('Removed the publish target.');
    });
  }
  return (
    <>
      <UnreadableNotices items={[{ what: 'the publish targets', query: targets }]} />
      <Section
        level={3}
        icon={Send}
        title="Where reports are published (your own hosting)"
        note={targets.data && `${targets.data.targets.length} configured`}
      >
        <div className={styles.form}>
          <PublishTargetForm siteUid={siteUid} />
        </div>
        <Table
          label="Publish targets"
          rows={targets.data?.targets ?? []}
          rowKey={({ id }) => id}
          instead={emptyListText(
            targets,
            'The publish targets could not be read. Local HTML & A4 PDF export still works offline.',
            'Loading the publish targets…',
            'No publish target is set up. Saving a report as HTML or an A4 PDF on this computer always works, offline too.',
          )}
          columns={[
            { id: 'name', heading: 'Name', least: 160, cell: ({ name }) => <b>{name}</b> },
            {
              id: 'provider',
              heading: 'Provider',
              width: 152,
              cell: ({ kind }) => <span className="mono muted">{kind}</span>,
            },
            {
              id: 'site',
              heading: 'Site',
              least: 160,
              cell: ({ siteUid: uid }) =>
                uid === null ? (
                  <NullValue
                    label="Not set"
                    reason="Not tied to a site yet; reports cannot be published to it"
                  />
                ) : (
                  (sites.find(({ site_uid }) => site_uid === uid)?.name ?? uid)
                ),
            },
            {
              id: 'secret',
              heading: 'Secret',
              width: 104,
              cell: ({ hasSecret }) => (
                <StatusBadge tone={hasSecret ? 'pass' : 'neutral'} label={hasSecret ? 'Keyring' : 'None'} />
              ),
            },
            {
              id: 'remove',
              heading: 'Remove',
              width: 80,
              figure: true,
              pinned: true,
              cell: (target) => (
                <IconButton
                  icon={Trash2}
                  label={`Delete target ${target.name}`}
                  size="small"
                  disabled={removal.isBusy}
                  onClick={() => remove(target)}
                />
              ),
            },
          ]}
        />
        {dialog}
      </Section>
    </>
  );
}
