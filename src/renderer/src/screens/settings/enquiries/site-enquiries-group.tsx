import { RefreshCw } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { NoticeBoard } from '../../../acts/notice-board.tsx';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { nullText } from '../../../components/format/figures.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { useSiteHealth } from '../../../components/site/use-site-health.ts';
import styles from '../form.module.css';
import type { SiteGroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { LeadReceiptsList } from './lead-receipts-list.tsx';
import { useLeadReceipts } from './use-lead-receipts.ts';

const SYNC_FOCUS = inboxFocus.setting('enquiries');

/** Where a site's enquiries come from, how many there are, and what became of them. */
export function SiteEnquiriesGroup({ siteUid }: SiteGroupProps) {
  const receipts = useLeadReceipts(siteUid);
  return (
    <>
      <UnreadableNotices items={[{ what: 'the lead receipts', query: receipts }]} />
      <SyncFault siteUid={siteUid} />
      <WorkerCard siteUid={siteUid} />
      <NoticeBoard>
        <LeadReceiptsList siteUid={siteUid} />
      </NoticeBoard>
    </>
  );
}

/** Why no enquiries come in by themselves, until a sync works again. */
function SyncFault({ siteUid }: { siteUid: string }) {
  const { site } = useSiteHealth(siteUid);
  const fault = site?.problems.find(({ focus }) => focus === SYNC_FOCUS);
  if (!fault) return null;
  return (
    <Banner tone="warn">
      New enquiries are not being fetched. {fault.title} {fault.detail}
    </Banner>
  );
}

function WorkerCard({ siteUid }: { siteUid: string }) {
  const receipts = useLeadReceipts(siteUid);
  const notices = useNotices();
  const saving = useAct('Could not save Lead Receipts config.', { on: `lead receipt worker ${siteUid}` });
  const syncing = useAct('Lead receipt sync failed.', { on: `lead receipt sync ${siteUid}` });
  const [typedAddress, setAddress] = useState<string | null>(null);
  const [token, setToken] = useState('');
  // As it is saved: after a restore on another computer only the token is missing.
  const address = typedAddress ?? receipts.data?.workerAddress ?? '';
  const endpointUrl = address.trim();

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!endpointUrl) return;
    const authToken = token.trim();
    await saving.run(async () => {
      await invoke('leads.saveConfig', { siteUid, endpointUrl, ...(authToken && { authToken }) });
      setToken((now) => (now === token ? '' : now));
      notices.tell(
        authToken
          ? 'Saved First-Party Lead Receipt Worker endpoint (bearer token stored in the system keyring).'
          : 'Saved First-Party Lead Receipt Worker endpoint. No sync token was given, so nothing changed in the system keyring.',
      );
    });
  }

  async function sync() {
    await syncing.run(async () => {
      const done = await invoke('leads.sync', { siteUid, ...(endpointUrl && { endpointUrl }) });
      notices.tell(
        `Synced ${done.synced} lead receipt(s) · ${done.wonCount} won, ${done.pendingCount} pending.`,
      );
    });
  }

  return (
    <Section
      level={3}
      title="First-Party Lead Receipts Worker"
      data-focus={SYNC_FOCUS}
      actions={
        <Button size="small" icon={RefreshCw} onClick={sync}>
          Sync Lead Verdicts (US$0)
        </Button>
      }
    >
      <form className={styles.form} aria-label="Lead receipt Worker" onSubmit={save}>
        <div className={`${styles.lines} ${styles.wide}`}>
          <p className="muted prose">
            Upgrades Portfolio & Site telemetry from <b>Raw events (unverified)</b> to{' '}
            <b>Verified enquiries</b> (Won / Pending / Lost / Spam).
          </p>
          {receipts.data && <Counts summary={receipts.data.summary} />}
        </div>
        <TextField
          label="Lead receipt Worker address (https://)"
          placeholder="https://leads.example.com"
          mono
          autoComplete="off"
          spellCheck={false}
          value={address}
          onChange={setAddress}
        />
        <TextField
          type="password"
          label="Sync token (kept in the system keyring)"
          placeholder="Leave empty to keep the saved token"
          mono
          autoComplete="off"
          value={token}
          onChange={setToken}
        />
        <p className={`small muted prose ${styles.wide}`}>
          The address is the Worker's own, without a path; {PRODUCT_NAME} adds <code>/sync</code> and this
          site's <code>site_uid</code>, <code>{siteUid}</code>. The sync token is one that your Worker accepts
          for the site. What it has to answer stands in {PRODUCT_NAME}'s folder, in{' '}
          <code>docs/enquiries.md</code>.
        </p>
        <div className={styles.foot}>
          <Button type="submit" disabled={!endpointUrl && 'Enter the address of the Worker first.'}>
            Save Lead Receipt Endpoint
          </Button>
        </div>
      </form>
    </Section>
  );
}

function Counts({ summary }: { summary: BridgeResult<'leads.list'>['summary'] }) {
  const { total, won, pending, lost, spam, wonValueByCurrency } = summary;
  const values = wonValueByCurrency.map(({ cents, currency }) => `${(cents / 100).toFixed(2)} ${currency}`);
  return (
    <p className="num">
      Total: {nullText(total)} · Won: <span className="up">{nullText(won)}</span> · Pending:{' '}
      <span className="caution">{nullText(pending)}</span> · Lost: {nullText(lost)} · Spam: {nullText(spam)}
      {values.length > 0 && ` · Won value: ${values.join(' and ')}`}
    </p>
  );
}
