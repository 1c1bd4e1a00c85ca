import { Activity, ExternalLink, FileDown } from 'lucide-react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { useSite } from '../../../../components/site/site-queries.ts';
import type { Brief } from './exported-brief.tsx';
import styles from './release-acts.module.css';

interface ReleaseActsProps {
  order: WorkOrderItem;
  onBrief: (brief: Brief) => void;
}

/** What can be done with an order whatever its status. */
export function ReleaseActs({ order, onBrief }: ReleaseActsProps) {
  const { id, site_uid: siteUid, pr_url: prUrl } = order;
  const site = useSite(siteUid).data;
  const page = order.target_urls[0] ?? site?.url;
  const checking = useAct('The live page check failed.', { on: `live page ${siteUid}` });
  const exporting = useAct('Failed to export Markdown brief.');
  const opening = useAct("The pull request couldn't be opened.");
  const notices = useNotices();

  const check = (url: string) =>
    checking.run(async () => {
      // That the page passed before would stand beside that it fails now.
      notices.clear('notice');
      const seen = await invoke('canary.verify', {
        siteUid,
        url,
        workOrderId: id,
        scheduleUrlInspection72h: true,
      });
      if (!seen.passed) {
        throw new Error(`The live page failed its checks at ${seen.url}. The failing checks are below.`);
      }
      const answer = seen.httpStatus === null ? '' : ` (HTTP ${seen.httpStatus})`;
      const due = seen.scheduledInspectionDueAt;
      const later = due ? ` Google's indexing check of it is due ${formatTimestamp(due)}.` : '';
      notices.tell(`The live page passed${answer} at ${seen.url}.${later}`);
    });
  const exportBrief = () =>
    exporting.run(async () => {
      const brief = await invoke('workOrders.exportBrief', { id });
      onBrief(brief);
      notices.tell(
        brief.filePath
          ? `Exported the brief as a Markdown file: ${brief.filePath}`
          : 'Made the brief as a Markdown file.',
      );
    });
  return (
    <div className={styles.acts}>
      <Button
        size="small"
        icon={Activity}
        disabled={checking.isBusy || !page}
        onClick={() => page && check(page)}
      >
        {checking.isBusy ? 'Checking…' : 'Check the live page (US$0)'}
      </Button>
      <Button size="small" icon={FileDown} onClick={exportBrief}>
        Export Brief (.md)
      </Button>
      {prUrl && (
        <span className={styles.pullRequest}>
          <Button
            size="small"
            icon={ExternalLink}
            data-offline-ok=""
            onClick={() => opening.run(() => invoke('app.openExternal', { url: prUrl }))}
          >
            Open PR
          </Button>
          {/* An agent can have recorded any address. */}
          <span className="small muted">{URL.parse(prUrl)?.host}</span>
        </span>
      )}
    </div>
  );
}
