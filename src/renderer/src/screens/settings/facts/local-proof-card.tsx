import { type FormEvent, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatCalendarDate, localCalendarDay } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import styles from './facts.module.css';
import { OwnerRecordDeleteButton } from './owner-records/owner-record-delete-button.tsx';
import { afterDelete } from './owner-records/owner-record-words.tsx';
import { useFacts } from './use-facts.ts';

/** The jobs that were done, by where: what pages about a suburb rest on. */
export function LocalProofCard({ siteUid }: { siteUid: string }) {
  const facts = useFacts(siteUid);
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const sectionFocus = useSectionFocus();
  return (
    <Section level={3} title="Local Proof-of-Work" {...sectionFocus}>
      <AddProofForm siteUid={siteUid} />
      <Table
        label="Local proof of work"
        density="tall"
        rows={facts.data?.proofItems ?? []}
        rowKey={({ id }) => id}
        instead={emptyListText(
          facts,
          'The proof items could not be read.',
          'Loading the proof items…',
          'No local proof items yet. Required before publishing anti-doorway suburb pages.',
        )}
        columns={[
          {
            id: 'locality',
            heading: 'Locality',
            width: 168,
            cell: ({ locality, postcode }) => (
              <b className={`strong ${styles.text}`}>{`${locality} ${postcode}`.trim()}</b>
            ),
          },
          { id: 'date', heading: 'Date', width: 112, cell: ({ job_date }) => formatCalendarDate(job_date) },
          {
            id: 'summary',
            heading: 'Summary',
            cell: ({ summary, only_by_agent }) => (
              <>
                <span className={styles.text}>{summary}</span>
                {only_by_agent && (
                  <p className="small muted">
                    Recorded by an agent: it backs no claim until you add the same job.
                  </p>
                )}
              </>
            ),
          },
          {
            id: 'actions',
            heading: <span className="unseen">Actions</span>,
            figure: true,
            width: 104,
            cell: ({ id, locality, job_date }) => (
              <OwnerRecordDeleteButton
                kind="proof"
                siteUid={siteUid}
                id={id}
                accessibleName={`Delete the proof item for ${locality} on ${formatCalendarDate(job_date)}`}
                confirm={confirm}
                onDeleted={({ reliedOnBy }) => {
                  notices.tell(`Deleted the proof item for ${locality}.${afterDelete(reliedOnBy)}`);
                }}
              />
            ),
          },
        ]}
      />
      {dialog}
    </Section>
  );
}

const NO_TEXTS = { locality: '', postcode: '', summary: '' };

function AddProofForm({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const adding = useAct('Could not save local proof item.');
  const [texts, setTexts] = useState(NO_TEXTS);
  const [jobDate, setJobDate] = useState(localCalendarDay);
  const locality = texts.locality.trim();
  const summary = texts.summary.trim();

  async function add(event: FormEvent) {
    event.preventDefault();
    if (!locality || !summary) return;
    await adding.run(async () => {
      const postcode = texts.postcode.trim();
      const place = { locality, postcode, serviceSlug: '' };
      await invoke('site.addProof', { siteUid, ...place, jobDate, summary, reviewExcerpt: null });
      setTexts((now) => (now === texts ? NO_TEXTS : now));
      notices.tell('Added local proof-of-work entry.');
    });
  }

  const field = (key: keyof typeof NO_TEXTS) => ({
    autoComplete: 'off',
    value: texts[key],
    onChange: (text: string) => setTexts((before) => ({ ...before, [key]: text })),
  });
  return (
    <form aria-label="Local proof of work" className={styles.proof} onSubmit={add}>
      <TextField label="Locality / Suburb" placeholder="e.g. Fremantle" {...field('locality')} />
      <TextField label="Postcode" placeholder="6160" inputMode="numeric" {...field('postcode')} />
      <TextField type="date" label="Job Date" value={jobDate} onChange={setJobDate} />
      <TextField
        label="Completed Job Summary"
        placeholder="Switchboard upgrade for heritage terrace"
        {...field('summary')}
      />
      <Button type="submit" disabled={!locality || !summary || (adding.isBusy && 'The job is being added.')}>
        Add Proof Entry
      </Button>
    </form>
  );
}
