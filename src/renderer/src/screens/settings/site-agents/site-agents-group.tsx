import type { FormEvent } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import styles from '../form.module.css';
import type { SiteGroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { useTyped } from '../use-typed.ts';
import { FIRST_DRAFT, toDraft, toSettings, type VerificationDraft } from './verification-draft.ts';

/** What shows whether an agent's change to the site builds. */
export function SiteAgentsGroup({ siteUid }: SiteGroupProps) {
  const query = useCall('verification.get', { siteUid }, { siteUid, invalidateDomains: ['policy'] });
  const saved = query.data?.settings;
  return (
    <>
      <UnreadableNotices items={[{ what: 'the build checks', query }]} />
      <Section
        level={3}
        title="Build checks for agent work"
        note={saved && <StatusBadge {...savedBadge(saved)} />}
      >
        <VerificationForm siteUid={siteUid} settings={saved} onSaved={query.show} />
      </Section>
    </>
  );
}

function savedBadge({ ciProvider, localBuild }: SiteVerificationSettings) {
  if (ciProvider) return { tone: 'pass', label: 'CI evidence' } as const;
  return localBuild
    ? ({ tone: 'pass', label: 'Sandboxed local build' } as const)
    : ({ tone: 'neutral', label: 'Off: not checked' } as const);
}

interface VerificationFormProps {
  siteUid: string;
  /** Undefined until they have been read */
  settings: SiteVerificationSettings | undefined;
  onSaved: (answer: BridgeResult<'verification.set'>) => void;
}

function VerificationForm({ siteUid, settings, onSaved }: VerificationFormProps) {
  const { typed, type, saved } = useTyped<VerificationDraft>();
  const draft = { ...(settings ? toDraft(settings) : FIRST_DRAFT), ...typed };
  const act = useAct('Could not save build verification.', { on: `build checks ${siteUid}` });
  const notices = useNotices();
  const field = (key: Exclude<keyof VerificationDraft, 'localBuild'>) => ({
    value: draft[key],
    onChange: (value: string) => type({ [key]: value }),
  });
  function save(event: FormEvent) {
    event.preventDefault();
    if (!settings) return;
    // The time limit is shown in whole minutes, so one that nobody has typed stays as it is.
    const { minutes = '' } = typed;
    notices.clear('notice');
    void act.run(async () => {
      onSaved(await invoke('verification.set', toSettings(siteUid, { ...draft, minutes })));
      saved();
      notices.tell('Saved build verification.');
    });
  }
  return (
    <form className={styles.form} aria-label="Build verification" onSubmit={save}>
      <p className={`muted prose ${styles.wide}`}>
        Off by default. Without CI evidence or a local build, a submission's build is recorded as not checked.
        CI checks are fetched by the daemon for the exact commit; the agent cannot supply them.
      </p>
      <TextField
        label="GitHub repository for CI checks (owner/name)"
        placeholder="tidewell/website"
        mono
        spellCheck={false}
        {...field('ciRepo')}
      />
      <TextField label="Required check names" placeholder="build, test" {...field('ciChecks')} />
      <div className={styles.wide}>
        <Checkbox
          label="Run a sandboxed local build when CI has no answer"
          checked={draft.localBuild}
          onChange={(localBuild) => type({ localBuild })}
        />
      </div>
      <TextField
        label="package.json scripts to run, in order"
        mono
        spellCheck={false}
        {...field('scripts')}
      />
      <TextField label="Time limit (minutes)" inputMode="numeric" {...field('minutes')} />
      <TextField
        label="Extra environment variables passed in (names only; secret-looking names are dropped)"
        mono
        spellCheck={false}
        {...field('envNames')}
      />
      <TextField
        label="Base branch (blank: origin/HEAD, then main or master)"
        mono
        spellCheck={false}
        {...field('baseBranch')}
      />
      <div className={styles.foot}>
        <Button type="submit" look="primary" disabled={act.isBusy || !settings}>
          {act.isBusy ? 'Saving…' : 'Save Build Verification'}
        </Button>
      </div>
    </form>
  );
}
