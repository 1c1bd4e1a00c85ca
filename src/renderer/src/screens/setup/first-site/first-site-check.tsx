import { useEffect, useRef, useState } from 'react';
import type { AppJob } from '#bridge/records/app-job.ts';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { useIsShown } from '../../../acts/use-is-shown.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { plural } from '../../../components/format/figures.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { AddSiteForm } from '../../../components/site/add-site-form.tsx';
import type { HomePage } from '../../../components/site/home-page.ts';
import type { Guide } from '../use-guide.ts';
import { AddressForm } from './address-form.tsx';
import styles from './first-site.module.css';
import { Snapshot } from './snapshot.tsx';

interface FirstSiteCheckProps {
  guide: Guide;
  address: string;
  onAddress: (address: string) => void;
}

/** Adds a site from any of its addresses and checks it for free, or shows how the last check of one went. */
export function FirstSiteCheck({ guide, address, onAddress }: FirstSiteCheckProps) {
  const { canCheck, rememberSite } = guide;
  const { sites } = guide.siteList;
  const { firstSiteUid } = guide.progress;
  const act = useAct('The engine could not complete this request.');
  const notices = useNotices();
  const [hasFullForm, setHasFullForm] = useState(false);
  /** Stands in for its row until the list has it. */
  const [created, setCreated] = useState<SiteRecord | null>(null);
  const [requested, setRequested] = useState<AppJob | null>(null);
  const isShown = useIsShown();
  const area = useRef<HTMLDivElement>(null);
  const keptFocus = useKeptFocus(() => area.current?.querySelector<HTMLElement>('input, select, [tabindex]'));

  const chosen = sites.find(({ site_uid }) => site_uid === firstSiteUid);
  const only = !firstSiteUid && sites.length === 1 ? sites[0] : undefined;
  const site = chosen ?? only ?? created;
  const isListed = sites.some(({ site_uid }) => site_uid === created?.site_uid);
  // From then on the list tells whether it is still there.
  useEffect(() => {
    if (isListed) setCreated(null);
  }, [isListed]);

  function follow(siteUid: string | null) {
    setCreated(null);
    setRequested(null);
    notices.clear('failure');
    rememberSite(siteUid);
  }

  function added(record: SiteRecord) {
    onAddress('');
    setHasFullForm(false);
    setCreated(record);
    rememberSite(record.site_uid);
  }

  function addAndCheck(page: HomePage) {
    return act.run(async () => {
      const record = await invoke('sites.create', page);
      // Whoever has gone on wants no check of a site that is out of sight.
      if (!isShown.current) return;
      added(record);
      await start(record.site_uid);
    });
  }

  function check(siteUid: string) {
    if (siteUid !== firstSiteUid) rememberSite(siteUid);
    return act.run(() => start(siteUid));
  }

  async function start(siteUid: string) {
    try {
      setRequested((await invoke('runs.snapshot', { siteUid })).job);
    } catch (thrown) {
      throw new Error(`${(thrown as Error).message} Try again, or start one later from the Portfolio.`);
    }
  }

  return (
    <div ref={area} className={styles.area} {...keptFocus}>
      {firstSiteUid && !site && <p role="status">Your previous site isn’t in this workspace.</p>}
      {site ? (
        <Snapshot
          key={site.site_uid}
          site={site}
          isNew={site.site_uid === created?.site_uid}
          requested={requested?.siteUid === site.site_uid ? requested : null}
          isStarting={act.isBusy}
          onStart={() => check(site.site_uid)}
          guide={guide}
        />
      ) : sites.length > 0 ? (
        <section className={styles.choice}>
          <h3 className="title">You have {plural(sites.length, 'site')}.</h3>
          <SelectField
            label="Choose a site to see its latest check"
            value=""
            options={[
              { value: '', label: 'Select a site…', disabled: true },
              ...sites.map(({ site_uid, name, domain }) => ({
                value: site_uid,
                label: `${name} · ${domain}`,
              })),
            ]}
            onChange={follow}
          />
        </section>
      ) : hasFullForm && canCheck ? (
        <AddSiteForm title="Add with settings" onCreated={added} onClose={() => setHasFullForm(false)} />
      ) : (
        <AddressForm
          address={address}
          onAddress={(text) => {
            onAddress(text);
            notices.clear('failure');
          }}
          isBusy={act.isBusy}
          canCheck={canCheck}
          onSubmit={addAndCheck}
          onAddWithSettings={() => {
            setHasFullForm(true);
            notices.clear('failure');
          }}
        />
      )}
      {sites.length > 0 && !act.isBusy && (canCheck || sites.length > 1) && (
        <div className={styles.more}>
          {site && sites.length > 1 && (
            <Button look="quiet" size="small" onClick={() => follow(null)}>
              Switch site
            </Button>
          )}
          {canCheck && (
            <Button look="quiet" size="small" onClick={() => guide.goTo('portfolio')}>
              Add another site
            </Button>
          )}
        </div>
      )}
    </div>
  );
}
