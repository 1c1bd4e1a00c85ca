import { type FormEvent, useId, useState } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NoticeBanners } from '../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import styles from '../form.module.css';
import { useTyped } from '../use-typed.ts';

/** Whose midnight a site's days end at. */
export function SiteTimeZoneField({ siteUid }: { siteUid: string }) {
  const site = useSite(siteUid);
  const notices = useNotices();
  const saving = useAct('Could not save the time zone.');
  const { typed, type, saved } = useTyped<{ zone: string }>();
  const [zones] = useState(knownTimeZones);
  const listId = useId();
  const sectionFocus = useSectionFocus();
  const savedZone = site.data?.time_zone ?? '';
  const zone = (typed.zone ?? savedZone).trim();

  async function save(timeZone: string | null) {
    await saving.run(async () => {
      notices.clear('notice');
      const after = await invoke('sites.update', { siteUid, time_zone: timeZone });
      notices.tell(
        after.time_zone
          ? `This site now uses ${after.time_zone}.`
          : "This site now uses the workspace's time zone.",
      );
      site.show({ ...site.data, ...after });
      saved();
    });
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    void save(zone || null);
  }
  return (
    <Section level={3} title="Time Zone" {...sectionFocus}>
      <form className={styles.form} onSubmit={submit}>
        <TextField
          label="The site's time zone (for example Australia/Perth)"
          placeholder="Blank uses the workspace's time zone"
          mono
          autoComplete="off"
          spellCheck={false}
          list={listId}
          disabled={!site.data}
          value={typed.zone ?? savedZone}
          onChange={(zone) => type({ zone })}
        />
        <datalist id={listId}>
          {zones.map((name) => (
            <option key={name} value={name} />
          ))}
        </datalist>
        <footer className={styles.beside}>
          <Button
            type="submit"
            disabled={!site.data || zone === savedZone || (saving.isBusy && 'It is being saved.')}
          >
            Save Time Zone
          </Button>
          {savedZone && (
            <Button look="quiet" disabled={saving.isBusy && 'It is being saved.'} onClick={() => save(null)}>
              Use the Workspace's
            </Button>
          )}
        </footer>
        <p className={`small muted ${styles.wide}`}>
          Enquiry months, the client report month, release days and the nightly digest's idea of today follow
          this time zone. Blank means the workspace's zone.
        </p>
      </form>
      <NoticeBanners />
    </Section>
  );
}

/** None where the platform can't list them: any name may be typed. */
export function knownTimeZones(): string[] {
  try {
    return Intl.supportedValuesOf('timeZone');
  } catch {
    return [];
  }
}
