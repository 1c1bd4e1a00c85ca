import { useState } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Choice } from '../../../components/pieces/choice.tsx';
import { useOpenTarget } from '../../../navigation/open-target.ts';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';
import { CHECKS, type Check, type CheckAnswer } from './local-check.ts';
import { examplePrompt, siteIdentifier } from './prompts.ts';
import { NoSite, type PromptSite, SiteChoice } from './site-choice.tsx';

interface QuickChecksProps {
  site: PromptSite | undefined;
  unavailable: boolean;
  onSelectSite: (siteUid: string) => void;
}

/** What an agent would read of a site, read here. */
export function QuickChecks({ site, unavailable, onSelectSite }: QuickChecksProps) {
  return (
    <section>
      <h4 className="strong">Run a local check</h4>
      {site ? (
        <>
          <SiteChoice label="Site for local checks" site={site} onSelect={onSelectSite} />
          <p className="small muted">Read saved evidence without contacting an agent or spending money.</p>
          <CheckActions key={site.site_uid} site={site} unavailable={unavailable} />
        </>
      ) : (
        <NoSite>Add a site in Portfolio to try a read-only check.</NoSite>
      )}
    </section>
  );
}

function CheckActions({ site, unavailable }: { site: PromptSite; unavailable: boolean }) {
  const [running, setRunning] = useState<Check | null>(null);
  const [shown, setShown] = useState<{ check: Check; answer: CheckAnswer | null } | null>(null);

  async function read(check: Check) {
    if (running || unavailable) return;
    setRunning(check);
    setShown(null);
    const answer = await CHECKS[check].read(site.site_uid).catch(() => null);
    setShown({ check, answer });
    setRunning(null);
  }
  return (
    <>
      <Choice
        label="Local checks"
        options={(Object.keys(CHECKS) as Check[]).map((value) => ({
          value,
          label: running === value ? 'Reading…' : CHECKS[value].label,
          disabled: running !== null || unavailable,
        }))}
        value={shown?.answer ? shown.check : ''}
        onChange={(check) => check && read(check)}
      />
      {shown?.answer && <AnswerText site={site} check={shown.check} answer={shown.answer} />}
      {shown && !shown.answer && (
        <p className="down" role="alert">
          Couldn’t read this site. Check the service and try the local check again.
        </p>
      )}
    </>
  );
}

function AnswerText({ site, check, answer }: { site: PromptSite; check: Check; answer: CheckAnswer }) {
  const openTarget = useOpenTarget();
  const prompt = examplePrompt(check, siteIdentifier(site));
  const isOfSearch = check !== 'organic_traffic';
  const investigate = () =>
    openTarget?.({
      view: 'site',
      siteUid: site.site_uid,
      lens: 'investigation',
      focus: check === 'daily_brief' ? inboxFocus.investigationWeek : null,
    });
  return (
    <div className={styles.answer} role="status">
      <p className="small muted">
        {CHECKS[check].label} · {site.domain}
      </p>
      <p className="title num">{answer.headline}</p>
      <p className="small muted num">{answer.context}</p>
      {answer.evidence.map((line) => (
        <p key={line} className="num">
          {line}
        </p>
      ))}
      {answer.next && <p>{answer.next}</p>}
      <div className={styles.acts}>
        {prompt && <CopyText label="Copy for agent" text={prompt} />}
        {isOfSearch && openTarget && (
          <Button size="small" arrow onClick={investigate}>
            Investigate
          </Button>
        )}
      </div>
    </div>
  );
}
