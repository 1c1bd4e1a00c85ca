/*
 * Lists a site's verified facts and lets the owner save, replace or delete them. The table shows
 * what useFacts has read, while the form asks the service again before each save, so that it knows
 * which fact it is about to replace. That earlier row is kept in the closure of the notice's undo
 * and is written back if the owner asks for it. Saving and undoing go through one act, so they
 * share its busy state and its error text. Deleting is left to the button in each row, which
 * reports back what had relied on the fact.
 */
import { type FormEvent, useState } from 'react';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { LONGEST_FACT } from '#shared/longest-fact.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatCalendarDate, localCalendarDay } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { factSourceLabel, factValueText } from './fact-text.ts';
import styles from './facts.module.css';
import { OwnerRecordDeleteButton } from './owner-records/owner-record-delete-button.tsx';
import { afterDelete } from './owner-records/owner-record-words.tsx';
import { useFacts } from './use-facts.ts';

/** What is true about the business, and who says so. */
export function VerifiedFactsCard({ siteUid }: { siteUid: string }) {
  const facts = useFacts(siteUid);
  const notices = useNotices();
  // One dialog serves all rows: each delete button gets this confirm, and the dialog is drawn
  // once, below the table.
  const { confirm, dialog } = useConfirm();
  const sectionFocus = useSectionFocus();
  // The last argument turns true once the read has given either rows or an error; until then there
  // is no settled content to go by.
  const place = useUsualHeight('verified facts', 314, (facts.data ?? facts.error) !== undefined);
  return (
    <Section level={3} title="Verified Facts" {...sectionFocus}>
      <SaveFactForm siteUid={siteUid} />
      <div {...place}>
        <Table
          label="Verified facts"
          density="tall"
          rows={facts.data?.facts ?? []}
          rowKey={({ id }) => id}
          rowProps={({ fact_key }) => ({ 'data-focus': inboxFocus.fact(fact_key) })}
          instead={emptyListText(
            facts,
            'The facts could not be read.',
            'Loading the facts…',
            'No verified facts recorded for this site yet.',
          )}
          columns={[
            {
              id: 'key',
              heading: 'Key',
              width: 168,
              cell: ({ fact_key }) => <b className={`strong ${styles.text}`}>{fact_key}</b>,
            },
            {
              id: 'value',
              heading: 'Value',
              // The cell shows the readable text, and its tip holds the JSON exactly as stored.
              cell: ({ value_json }) => (
                <span className={styles.text} {...tip(value_json)}>
                  {factValueText(value_json)}
                </span>
              ),
            },
            { id: 'source', heading: 'Source', least: 168, cell: (fact) => <FactSource fact={fact} /> },
            {
              id: 'actions',
              heading: <span className="unseen">Actions</span>,
              figure: true,
              width: 104,
              cell: ({ id, fact_key }) => (
                <OwnerRecordDeleteButton
                  kind="fact"
                  siteUid={siteUid}
                  id={id}
                  accessibleName={`Delete the fact ${fact_key}`}
                  confirm={confirm}
                  onDeleted={({ reliedOnBy }) => {
                    // With reliances this reads “Deleted the verified fact trade_licence. Check
                    // the Work Orders that relied on it …”; without them it ends at the first full
                    // stop.
                    notices.tell(`Deleted the verified fact ${fact_key}.${afterDelete(reliedOnBy)}`);
                  }}
                />
              ),
            },
          ]}
        />
      </div>
      {dialog}
    </Section>
  );
}

/**
 * Shows where a fact comes from and, if it has an end, when that is. A fact without expires_at
 * gets the source alone. One that has expired gets a badge in place of the muted line, and the
 * hint on renewing shows both before and after the end.
 */
function FactSource({ fact }: { fact: VerifiedFactRow }) {
  const { source_kind, expires_at } = fact;
  // The instant is turned into the user's local calendar day, so the same fact can show different
  // dates in two time zones. A null passes through and hides the line below.
  const lastDay = expires_at && formatCalendarDate(localCalendarDay(new Date(expires_at)));
  // Of a business number it means that the register has ended it.
  const isRenewable = expires_at !== null && source_kind !== 'abr_lookup';
  // Compared by the instant and not by the day: a fact that ends at 10:00 counts as expired from
  // 10:00 on, although the day shown is still today. The clock is read on rendering, so a card
  // left open changes when it next renders.
  const isExpired = expires_at !== null && Date.parse(expires_at) <= Date.now();
  return (
    <>
      <span {...tip(source_kind)}>{factSourceLabel(source_kind)}</span>
      {isExpired && <StatusBadge tone="warn" label={`Expired ${lastDay}`} />}
      {lastDay && !isExpired && <p className="small muted">Expires {lastDay}</p>}
      {isRenewable && <p className="small muted">To renew it, save it again above.</p>}
    </>
  );
}

/**
 * Saves under a key, and so also replaces what that key held. The key stays in its field after a
 * save while the value is cleared.
 */
function SaveFactForm({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const saving = useAct('Could not save verified fact.');
  const [key, setKey] = useState('trade_licence');
  const [value, setValue] = useState('');
  const factKey = key.trim();
  const valueText = value.trim();

  async function save(event: FormEvent) {
    event.preventDefault();
    // Both are checked after trimming, so a value of nothing but spaces is not sent.
    if (!factKey || !valueText) return;
    await saving.run(async () => {
      // This has to come before the save, because afterwards the service would answer with the new
      // value and there would be nothing to undo to.
      const replaced = await standing(factKey);
      const saved = await invoke('site.saveFact', {
        siteUid,
        factKey,
        valueText,
        sourceKind: 'owner_confirmed',
        sourceRef: null,
      });
      // Clears the field if it still holds what was submitted. Text typed while the save was under
      // way differs from it and is kept. The untrimmed value is compared, since that is what the
      // field holds.
      setValue((now) => (now === value ? '' : now));
      tellSaved(saved, replaced);
    });
  }

  /** Asked for anew: what the list shows may be older than the last save. */
  async function standing(key: string): Promise<VerifiedFactRow | undefined> {
    // Gives undefined when no fact has this key; the match is exact, capitals included.
    const { facts } = await invoke('site.factsAndProof', { siteUid });
    return facts.find(({ fact_key }) => fact_key === key);
  }

  function tellSaved(saved: VerifiedFactRow, replaced: VerifiedFactRow | undefined) {
    // Undo is offered just where the owner's own words were overwritten: “EC1” replaced by “EC2”
    // gets it. A new key, the same value saved again, or a replaced fact from another source does
    // not.
    const isLost = replaced?.source_kind === 'owner_confirmed' && replaced.value_json !== saved.value_json;
    notices.tell(
      `Saved verified fact "${saved.fact_key}".`,
      isLost ? { undo: () => undo(saved, replaced) } : {},
    );
  }

  // Writes the replaced fact back, provided the one that replaced it is still in place. On failure
  // the notice is told again, with its undo, so the owner can retry.
  async function undo(saved: VerifiedFactRow, replaced: VerifiedFactRow) {
    const isDone = await saving.run(async () => {
      const { fact_key: factKey, value_json: valueJson } = replaced;
      // A later save gives another value here and a deletion gives undefined. Either way the fact
      // is left as it is, so that undo can't overwrite a newer change.
      if ((await standing(factKey))?.value_json !== saved.value_json) {
        return notices.tell(`The fact "${factKey}" has changed since, so it was kept.`, { tone: 'warn' });
      }
      // The source, its reference and the expiry go back along with the value; otherwise the
      // restored fact would differ from the one that was replaced.
      await invoke('site.saveFact', {
        siteUid,
        factKey,
        // A list can be longer than a text that is typed, and then only its value counts.
        valueText: factValueText(valueJson).slice(0, LONGEST_FACT),
        value: JSON.parse(valueJson),
        sourceKind: replaced.source_kind,
        sourceRef: replaced.source_ref,
        expiresAt: replaced.expires_at,
      });
      // It may belong under another key.
      setValue((now) => now || factValueText(saved.value_json));
    });
    // Nothing else keeps what was replaced.
    if (!isDone) tellSaved(saved, replaced);
  }
  // The button is disabled by the same trimmed texts that save checks, and while an act runs it
  // gives the reason in words.
  return (
    <form aria-label="Verified fact" className={styles.fact} onSubmit={save}>
      <TextField label="Fact Key" mono autoComplete="off" value={key} onChange={setKey} />
      <TextField
        label="Verified Value"
        placeholder="e.g. EC12345 / 5-year workmanship warranty"
        autoComplete="off"
        value={value}
        onChange={setValue}
      />
      <Button
        type="submit"
        look="primary"
        disabled={!factKey || !valueText || (saving.isBusy && 'The fact is being saved.')}
      >
        Save Verified Fact
      </Button>
    </form>
  );
}
