import { useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { NoticeBanners } from '../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import { OWN_COMMAND } from '../../../own-command.ts';
import forms from '../form.module.css';
import styles from './lead-receipts-list.module.css';
import { useLeadReceipts } from './use-lead-receipts.ts';
import { FORWARD_LABELS, type LeadReceipt, VERDICT_LABELS, type Verdict, verdictOf } from './verdicts.ts';

const FEW = 20;
const VERDICTS = Object.entries(VERDICT_LABELS).map(([value, label]) => ({ value: value as Verdict, label }));

/** The newest enquiries, each with what the owner says became of it. */
export function LeadReceiptsList({ siteUid }: { siteUid: string }) {
  const [isWhole, setIsWhole] = useState(false);
  const newest = useLeadReceipts(siteUid);
  const all = useLeadReceipts(siteUid, { isWhole: true, enabled: isWhole });
  const receipts = all.data ? all : newest;
  const known = receipts.data?.receipts ?? [];
  const others = isWhole && emptyListText(all, 'The others could not be read.', 'Loading the others…', null);
  const timeZone = useSite(siteUid).data?.time_zone;
  const notices = useNotices();
  const judging = useAct('Could not save the verdict.', { on: `lead verdicts ${siteUid}` });
  const sectionFocus = useSectionFocus();

  function judge(receipt: LeadReceipt, verdict: Verdict) {
    void judging.run(async () => {
      notices.clear('notice');
      await invoke('leads.updateVerdict', { id: receipt.id, verdict });
      notices.tell(`Enquiry ${nameOf(receipt)} is now ${VERDICT_LABELS[verdict].toLowerCase()}.`);
    });
  }

  return (
    <Section level={3} title="Recent Lead Receipts" aria-label="Recent lead receipts" {...sectionFocus}>
      <div className={forms.lines}>
        <NoticeBanners />
        <Table
          label="Recent lead receipts"
          density="tall"
          rows={isWhole ? known : known.slice(0, FEW)}
          complete={isWhole ? all.data !== undefined : known.length <= FEW}
          rowKey={({ id }) => id}
          instead={emptyListText(
            receipts,
            'The lead receipts could not be read.',
            'Loading…',
            'No lead receipts for this site yet.',
          )}
          columns={[
            {
              id: 'received',
              heading: 'Received',
              width: 184,
              cell: ({ received_at }) => formatTimestamp(received_at, timeZone ? { timeZone } : {}),
            },
            {
              id: 'reference',
              heading: 'Reference',
              width: 120,
              cell: (receipt) => <span className={styles.reference}>{nameOf(receipt)}</span>,
            },
            {
              id: 'delivered',
              heading: 'Delivered to you',
              width: 152,
              cell: ({ forward_outcome }) =>
                forward_outcome ? FORWARD_LABELS[forward_outcome] : 'Not reported',
            },
            {
              id: 'verdict',
              heading: 'Verdict',
              least: 232,
              cell: (receipt) => (
                <SelectField
                  layout="bare"
                  label={`Verdict for ${nameOf(receipt)}`}
                  options={VERDICTS}
                  value={verdictOf(receipt)}
                  disabled={judging.isBusy}
                  onChange={(verdict) => judge(receipt, verdict)}
                />
              ),
            },
          ]}
        />
        {others && <p className="muted">{others}</p>}
        {known.length > FEW && (
          <LinkButton data-offline-ok="" aria-expanded={isWhole} onClick={() => setIsWhole(!isWhole)}>
            {isWhole ? 'Show fewer' : 'Show more'}
          </LinkButton>
        )}
        <p className="small muted prose">
          Qualified means genuine, with no outcome yet; it counts as genuine in the enquiry figures. Won work
          keeps being counted as qualified. A won value is set with{' '}
          <code>{OWN_COMMAND} enquiries verdict</code>.
        </p>
      </div>
    </Section>
  );
}

function nameOf({ lead_reference, id }: LeadReceipt): string {
  return lead_reference ?? id;
}
