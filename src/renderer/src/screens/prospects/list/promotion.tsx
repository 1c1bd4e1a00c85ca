/*
 * Turns a prospect into a client after two questions about the business and a confirmation. The
 * ticks start from the site record, are listed in the dialog, and go out with the site's uid. Once
 * the call answers, the uid from that answer is handed to onPromoted, which lets the caller close
 * these details and move on.
 */
import { useState } from 'react';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import styles from './prospect-detail.module.css';

interface PromotionProps {
  site: SiteRecord;
  onPromoted: (siteUid: string) => void;
}

const yesNo = (isTicked: boolean) => (isTicked ? 'yes' : 'no');

/** Makes a prospect a client. It stays the same site, with all that was found. */
export function Promotion({ site, onPromoted }: PromotionProps) {
  const { site_uid: siteUid, name } = site;
  // Read from the site once, on mount: a later reload of the list doesn't undo a tick the user has
  // changed.
  const [hasGbp, setHasGbp] = useState(site.has_gbp);
  const [hasLocalGrid, setHasLocalGrid] = useState(site.has_local_grid);
  const { run, isBusy } = useAct('Could not promote the prospect.');
  const { confirm, dialog } = useConfirm();

  async function promote() {
    // The dialog and the call below use the ticks of the same render, so what is sent is what the
    // dialog listed.
    const isMeant = await confirm({
      tone: 'caution',
      title: `Promote ${name} to a client?`,
      body: (
        <>
          <p>
            It moves from Prospects to the Portfolio as a local client, with the same site record: the
            teardowns, speed and search results and the pitch stay with it. The prospect expiry is cleared,
            and it is included in the scheduled checks that client sites get.
          </p>
          <ul>
            <li>Google Business Profile: {yesNo(hasGbp)}</li>
            <li>Maps grid tracking: {yesNo(hasLocalGrid)}</li>
          </ul>
        </>
      ),
      irreversible: 'The app has no way to turn a client back into a prospect.',
      confirmLabel: 'Promote to client',
    });
    if (!isMeant) return;
    // With onPromoted inside the act, it is reached only when the call has answered; if that
    // throws, the details stay open.
    await run(async () => {
      const client = await invoke('prospect.promote', { siteUid, hasGbp, hasLocalGrid });
      onPromoted(client.site_uid);
    });
  }
  return (
    <Section level={3} title="Promote to client" className={styles.promotion}>
      <p className="prose">
        Keep its history and start treating it as a client site. Tick what applies to the business:
      </p>
      <Checkbox label="It has a Google Business Profile" checked={hasGbp} onChange={setHasGbp} />
      <Checkbox label="Track its Maps ranking on a grid" checked={hasLocalGrid} onChange={setHasLocalGrid} />
      <Button disabled={isBusy} onClick={promote}>
        {isBusy ? 'Promoting…' : 'Promote to client…'}
      </Button>
      {dialog}
    </Section>
  );
}
