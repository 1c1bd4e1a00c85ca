import { ListPlus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { BridgeInput } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { emptyListText } from '../../../../components/format/empty-list-text.ts';
import { plural } from '../../../../components/format/figures.ts';
import { useSectionFocus } from '../../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { Table } from '../../../../components/pieces/table.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import forms from '../../form.module.css';
import { UnreadableNotices } from '../../unreadable-notices.tsx';
import { QueryActions } from './query-actions.tsx';
import { KIND_LABEL, locationLabel } from './query-labels.ts';
import { splitPastedQueries } from './split-pasted-queries.ts';
import styles from './tracked-queries-editor.module.css';

const LONGEST_QUERY = 200;

/** The searches that a site's paid checks look up. */
export function TrackedQueriesEditor({ siteUid }: { siteUid: string }) {
  const list = useCall(
    'trackedQueries.list',
    { siteUid, includePaused: true },
    { siteUid, invalidateDomains: ['sites', 'ranks'] },
  );
  const { confirm, dialog } = useConfirm();
  const sectionFocus = useSectionFocus();
  return (
    <Section
      level={3}
      title="Tracked queries"
      note={
        list.data && (
          <span className="small mono">
            Site default location {list.data.defaultLocationCode} · language {list.data.languageCode}
          </span>
        )
      }
      {...sectionFocus}
    >
      <AddQueriesForm siteUid={siteUid} />
      <div className={`${forms.lines} ${styles.messages}`}>
        <NoticeBanners />
        <UnreadableNotices items={[{ what: 'the tracked queries', query: list }]} />
      </div>
      <Table
        label="Tracked searches"
        density="tight"
        rows={list.data?.queries ?? []}
        rowKey={({ id }) => String(id)}
        instead={emptyListText(
          list,
          'The tracked queries could not be read.',
          'Loading…',
          'No tracked queries yet. Paid SERP and Maps runs need at least one.',
        )}
        columns={[
          {
            id: 'query',
            heading: 'Query',
            cell: ({ queryText }) => <b className="strong clip">{queryText}</b>,
          },
          { id: 'kind', heading: 'Used for', width: 150, cell: ({ kind }) => KIND_LABEL[kind] },
          {
            id: 'location',
            heading: 'Location',
            width: 104,
            cell: (query) => (
              <span className="mono muted clip">{locationLabel(query) ?? 'Site default'}</span>
            ),
          },
          {
            id: 'status',
            heading: 'Status',
            width: 80,
            cell: ({ active }) =>
              active ? (
                <StatusBadge tone="pass" label="Active" />
              ) : (
                <StatusBadge tone="neutral" label="Paused" />
              ),
          },
          {
            id: 'actions',
            heading: 'Actions',
            figure: true,
            width: 152,
            cell: (query) => <QueryActions query={query} confirm={confirm} />,
          },
        ]}
      />
      {dialog}
    </Section>
  );
}

function AddQueriesForm({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const adding = useAct('Could not add the queries.');
  const [text, setText] = useState('');
  const [isForSearch, setForSearch] = useState(true);
  const [isForMaps, setForMaps] = useState(true);
  const [code, setCode] = useState('');
  const queries = splitPastedQueries(text);

  async function add(event: FormEvent) {
    event.preventDefault();
    notices.clear('notice');
    await adding.run(async () => {
      const kinds: BridgeInput<'trackedQueries.add'>['kinds'] = [];
      if (isForSearch) kinds.push('serp_google');
      if (isForMaps) kinds.push('maps_grid');
      const locationCode = code.trim() === '' ? null : Number(code);
      const problem = problemWith(queries, kinds.length, locationCode);
      if (problem) throw new Error(problem);
      const { added, existing } = await invoke('trackedQueries.add', {
        siteUid,
        queries,
        kinds,
        locationCode,
        locationName: null,
      });
      const known = existing.length > 0 ? `; ${existing.length} already tracked.` : '.';
      notices.tell(`Added ${plural(added.length, 'tracked query', 'tracked queries')}${known}`);
      setText((now) => (now === text ? '' : now));
    });
  }
  return (
    <form aria-label="Add tracked queries" className={styles.form} onSubmit={add}>
      <TextAreaField
        label="Queries (one per line)"
        placeholder={'plumber fremantle\nemergency plumber near me'}
        value={text}
        onChange={setText}
      />
      <div className={styles.choices}>
        <Checkbox label={KIND_LABEL.serp_google} checked={isForSearch} onChange={setForSearch} />
        <Checkbox label={KIND_LABEL.maps_grid} checked={isForMaps} onChange={setForMaps} />
      </div>
      <TextField
        label="Location code"
        placeholder="site default"
        mono
        inputMode="numeric"
        autoComplete="off"
        value={code}
        onChange={setCode}
      />
      <Button
        type="submit"
        icon={ListPlus}
        disabled={adding.isBusy ? 'They are being added.' : queries.length === 0}
      >
        {queries.length > 1 ? `Add ${queries.length} queries` : 'Add query'}
      </Button>
    </form>
  );
}

function problemWith(queries: string[], kinds: number, locationCode: number | null): string | null {
  if (queries.length === 0) return 'Type or paste at least one query.';
  if (kinds === 0) return 'Tick search, Maps or both.';
  if (locationCode !== null && !(Number.isInteger(locationCode) && locationCode >= 1)) {
    return 'The location code must be a whole number, or blank for the site default.';
  }
  const isTooLong = queries.some((query) => query.length > LONGEST_QUERY);
  return isTooLong ? `Each query must be ${LONGEST_QUERY} characters or fewer.` : null;
}
