/*
 * Edits a site's name, address, group, Google properties, brand names, code folder and spending
 * cap in one form. What is shown is the stored profile with the typed values on top. Saving works
 * out the changes against the stored site, asks about the Google properties where needed, and then
 * sends them in one call. The answer is merged into the stored site before the typed values are
 * marked as saved. Matching folders can also fill in the repository path.
 */
import { FolderSearch } from 'lucide-react';
import type { FormEvent, KeyboardEvent } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { confirmUnseenProperties } from '../../../components/google/confirm-unseen-properties.tsx';
import { GooglePropertyField } from '../../../components/google/google-property-field.tsx';
import { useGoogleProperties } from '../../../components/google/use-google-properties.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { chooseFolder } from '../../../components/pieces/choose-path.ts';
import { PathField } from '../../../components/pieces/path-field.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { SiteGroupField } from '../../../components/site/site-group-field.tsx';
import { useSite } from '../../../components/site/site-queries.ts';
import styles from '../form.module.css';
import { useTyped } from '../use-typed.ts';
import { type ProfileValues, profileChanges, profileValues } from './profile-values.ts';
import { useMatchRepositories } from './use-match-repositories.tsx';
import { addressChange, addressHint } from './website-address.ts';

/** What a site is called, and where its figures, its code and the money for its paid checks come from. */
export function ProfileForm({ siteUid }: { siteUid: string }) {
  const site = useSite(siteUid);
  const google = useGoogleProperties();
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const saving = useAct('Failed to save site profile.');
  const { typed, type, saved } = useTyped<ProfileValues>();
  // Typed values win over stored ones, so a site that is read again refreshes the untouched fields
  // without losing what was typed.
  const values = { ...profileValues(site.data), ...typed };
  // Worked out on each render from the address as it stands in the field, so the hint and the
  // property fields follow the typing. Empty until the site has been read.
  const address = site.data ? addressChange(site.data, values.address) : {};
  // The property fields get the domain that the typed address would lead to, or the stored one if
  // it leads to none. The name is the stored one, even while another is being typed.
  const named = { domain: address.domain ?? site.data?.domain ?? '', name: site.data?.name ?? '' };

  const matchRepositories = useMatchRepositories(confirm, (matched) => {
    // The matching may cover several sites, but this form takes over its own path alone. Without a
    // match for this site the field keeps its value.
    const own = matched.find((match) => match.siteUid === siteUid);
    if (own) type({ repoPath: own.repoPath });
  });

  async function save(event: FormEvent) {
    event.preventDefault();
    // The same stored site serves for the comparison, for the questions and for the merge at the
    // end.
    const before = site.data;
    // The disabled button is not enough: Enter in the brand field submits the form without going
    // through it. With no stored site there is nothing to compare with.
    if (!before) return;
    await saving.run(async () => {
      // Comes before the question, so if working out the changes throws, nobody is asked for
      // nothing.
      const changes = profileChanges(before, values, google);
      // Gets the stored value beside the typed one for both properties. A stored null becomes '',
      // the way an empty field holds it, so that the two compare as equal.
      const maySave = await confirmUnseenProperties(confirm, google, [
        { kind: 'gsc', value: values.gscProperty, saved: before.gsc_property ?? '' },
        { kind: 'ga4', value: values.ga4PropertyId, saved: before.ga4_property_id ?? '' },
      ]);
      // Declining ends the run without a call or a notice, and the typed values stay in the form.
      if (!maySave) return;
      const after = await invoke('sites.update', { siteUid, ...changes });
      notices.tell('Saved site profile and capabilities.');
      // Laid over the earlier site, so that fields which the answer leaves out keep their values.
      site.show({ ...before, ...after });
      // Comes after the stored site has been updated, and is not reached when the call fails, so
      // the typing is kept for another try.
      saved();
    });
  }

  // The type parameter ties each field to its own kind of value, so a text field cannot be bound
  // to one of the two checkboxes' flags by mistake.
  const field = <Key extends keyof ProfileValues>(key: Key) => ({
    value: values[key],
    onChange: (value: ProfileValues[Key]) => type({ [key]: value }),
  });
  return (
    <Section level={3} title="Site profile and connections">
      <form aria-label="Site profile" className={styles.form} onSubmit={save}>
        <TextField label="Display Name" {...field('name')} />
        <TextField
          label="Website address"
          mono
          autoComplete="off"
          spellCheck={false}
          data-focus={inboxFocus.setting('url')}
          hint={site.data && addressHint(site.data, address)}
          {...field('address')}
        />
        {site.data && (
          <SiteGroupField id="profile-group" label="Portfolio Group" mode="profile" {...field('group')} />
        )}
        <GooglePropertyField
          kind="gsc"
          id="profile-gsc"
          label="GSC Property (sc-domain: or URL prefix)"
          site={named}
          state={google}
          dataFocus={inboxFocus.setting('gsc_property')}
          {...field('gscProperty')}
        />
        <GooglePropertyField
          kind="ga4"
          id="profile-ga4"
          label="GA4 Property ID"
          site={named}
          state={google}
          dataFocus={inboxFocus.setting('ga4_property_id')}
          {...field('ga4PropertyId')}
        />
        <TextAreaField
          label="Brand Exclude Regex (JS syntax)"
          hint="The names of the business, separated by commas or on lines of their own (Shift+Enter), such as Murphy & Sons, Murphys. Or a regular expression."
          rows={1}
          mono
          autoComplete="off"
          spellCheck={false}
          data-focus={inboxFocus.setting('brand_exclude_regex')}
          onKeyDown={saveOnEnter}
          {...field('brandRegex')}
        />
        <PathField
          label="Local Repo Path (blank = Audit-Only mode)"
          chooseLabel="Browse"
          choose={() => chooseFolder('Choose local git repository')}
          {...field('repoPath')}
        />
        <TextField
          label="Monthly Site DFS Cap (US$)"
          hint="Empty means no cap for this site (the daily limit still applies); 0 means no paid checks."
          placeholder="No cap"
          inputMode="decimal"
          autoComplete="off"
          {...field('cap')}
        />
        <div className={styles.lines}>
          <Checkbox
            label="Has GBP (unlocks Local & Maps lens)"
            checked={values.hasProfile}
            onChange={(hasProfile) => type({ hasProfile })}
          />
          <Checkbox
            label="Has Local Geo-Grid"
            checked={values.hasGrid}
            onChange={(hasGrid) => type({ hasGrid })}
          />
        </div>
        <footer className={styles.foot}>
          <Button type="submit" look="primary" disabled={!site.data && whyNotYet(site.error)}>
            Save Site Profile
          </Button>
          <Button icon={FolderSearch} onClick={matchRepositories}>
            Auto-Match Local Repos
          </Button>
        </footer>
      </form>
      {dialog}
    </Section>
  );
}

/** As in the fields of one line around it. With Shift, Enter begins another line. */
function saveOnEnter(event: KeyboardEvent<HTMLTextAreaElement>): void {
  // While an input method is composing, as for Japanese, Enter accepts the suggested text and must
  // not submit the form.
  if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
  // Without this the Enter that saves would also add a line break to the expression.
  event.preventDefault();
  // Unlike submit(), requestSubmit() fires the submit event, which is what runs save; submit()
  // would bypass it.
  event.currentTarget.form?.requestSubmit();
}

/**
 * Gives the button its reason for being disabled, and is asked for only while there is no stored
 * site. A failed read is told apart from one still under way, since waiting helps only with the
 * latter.
 */
function whyNotYet(error: object | undefined): string {
  return error
    ? 'The saved settings could not be read, so saving now could overwrite them with blanks.'
    : 'Still reading the saved settings.';
}
