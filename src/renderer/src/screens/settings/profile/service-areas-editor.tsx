import type { FormEvent } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { useSite } from '../../../components/site/site-queries.ts';
import styles from '../form.module.css';
import { useTyped } from '../use-typed.ts';
import { parseTermList } from './typed-lists.ts';

interface TermTexts {
  areas: string;
  services: string;
}

/** The words by which a site's searches are sorted into local and general ones. */
export function ServiceAreasEditor({ siteUid }: { siteUid: string }) {
  const site = useSite(siteUid);
  const notices = useNotices();
  const saving = useAct('Could not save service areas.');
  const { typed, type, saved } = useTyped<TermTexts>();
  const terms = site.data?.segmentation;
  const place = useUsualHeight<HTMLElement>(
    'service areas',
    327,
    terms !== undefined || site.error !== undefined,
  );
  if (!terms) return <section {...place} />;

  const defaults = terms.defaultServiceAreaTerms.join(', ');
  const areas = typed.areas ?? terms.serviceAreaTerms?.join('\n') ?? '';
  const services = typed.services ?? terms.serviceTerms?.join('\n') ?? '';

  async function save(event: FormEvent) {
    event.preventDefault();
    await saving.run(async () => {
      const [areaTerms, serviceTerms] = [parseTermList(areas), parseTermList(services)];
      await invoke('sites.update', {
        siteUid,
        service_area_terms: areaTerms.length > 0 ? areaTerms : null,
        service_terms: serviceTerms.length > 0 ? serviceTerms : null,
      });
      notices.tell('Saved service areas and service terms. Queries will be reclassified on the next read.');
      saved();
    });
  }
  return (
    <Section
      {...place}
      level={3}
      title="Service Areas & Service Terms"
      aria-label="Service areas and service terms"
      data-focus={inboxFocus.setting('service_area_terms')}
    >
      <form className={styles.form} onSubmit={save}>
        <p className={`muted ${styles.wide}`}>
          Used to sort search queries into local and general segments. Separate entries with commas or new
          lines.
        </p>
        <TextAreaField
          label="Service areas (suburbs, towns, regions)"
          hint={
            defaults
              ? `Default when blank, from this site's locations: ${defaults}.`
              : 'Default when blank: none (no location has service areas).'
          }
          placeholder={defaults || 'e.g. Fremantle, Cottesloe, Perth'}
          rows={4}
          value={areas}
          onChange={(areas) => type({ areas })}
        />
        <TextAreaField
          label="Service terms (what the business does)"
          hint={`Default when blank: none, so naming a service area is enough. Local phrases always counted: ${terms.localIntentTerms.join(', ')}.`}
          placeholder="e.g. plumber, hot water, blocked drain"
          rows={4}
          value={services}
          onChange={(services) => type({ services })}
        />
        <footer className={styles.foot}>
          <Button type="submit" disabled={saving.isBusy && 'They are being saved.'}>
            {saving.isBusy ? 'Saving…' : 'Save Service Areas'}
          </Button>
          <p className="small muted mono">
            In use: {terms.effectiveServiceAreaTerms.join(', ') || 'no service areas'} · rules{' '}
            {terms.ruleVersion}
          </p>
        </footer>
      </form>
    </Section>
  );
}
