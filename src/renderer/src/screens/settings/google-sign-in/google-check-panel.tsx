/*
 * Runs the service's test of the Google setup on request and lists what it found. The button calls
 * the service, the answer's checks go into state, and Findings draws them with a count of problems
 * on top. A run that fails shows its error in the panel in place of any findings.
 */
import { Stethoscope } from 'lucide-react';
import { useState } from 'react';
import type { GoogleCheckResult } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { plural } from '../../../components/format/figures.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { StatusBadge, type StatusTone } from '../../../components/pieces/status-badge.tsx';
import { ConsoleLink } from './console-link.tsx';
import styles from './google-sign-in.module.css';

type Check = GoogleCheckResult['checks'][number];

/**
 * Keyed by the status type, so a status added to the service's answer doesn't compile until it has
 * a badge.
 */
const BADGES: Readonly<Record<Check['status'], { tone: StatusTone; label: string }>> = {
  pass: { tone: 'pass', label: 'Pass' },
  fail: { tone: 'fail', label: 'Problem' },
  warn: { tone: 'warn', label: 'Check' },
  skipped: { tone: 'neutral', label: 'Not tested' },
};

/** Finds out what stands between the workspace and Google's figures. */
export function GoogleCheckPanel({ disabled }: { disabled: boolean }) {
  // Null means that there is no result to show, before the first test or after one that failed. An
  // empty list would still count as a result.
  const [checks, setChecks] = useState<Check[] | null>(null);
  const { run, isBusy, error } = useAct('The Google test could not run.', { inPlace: true });

  async function test() {
    const isDone = await run(async () => setChecks((await invoke('settings.googleCheck')).checks));
    // Drops the findings of an earlier test when this one could not run, so that they don't stand
    // below the error as if they were current. During a test they stay in view.
    if (!isDone) setChecks(null);
  }
  // The live region is there from the start and gets its content later, because screen readers
  // announce changes within a region they already know.
  return (
    <div className={styles.check}>
      <div className={styles.acts}>
        <Button icon={Stethoscope} disabled={disabled || isBusy} onClick={test}>
          {isBusy ? 'Testing…' : checks ? 'Test again' : 'Test the Google setup'}
        </Button>
        <p className="small muted">
          Checks the client, the sign-in and the three Google APIs. Nothing is changed.
        </p>
      </div>
      <div aria-live="polite">
        {error && (
          <Banner tone="fail">
            {error} Check that the Drumel engine is running (Settings › Appearance and about), then test
            again.
          </Banner>
        )}
        {checks && <Findings checks={checks} />}
      </div>
    </div>
  );
}

function Findings({ checks }: { checks: readonly Check[] }) {
  // Failures alone are counted. One “fail”, two “warn” and one “skipped” make one problem, and a
  // list with just warnings reads “No problems found.” above its “Check” badges.
  const problems = checks.filter(({ status }) => status === 'fail').length;
  return (
    <>
      <p className="strong">
        {problems === 0
          ? 'No problems found.'
          : `${plural(problems, 'problem')} found. Fix the first one, then test again.`}
      </p>
      <ul aria-label="Google test results" className={styles.findings}>
        {checks.map(({ id, label, status, detail, next, link }) => (
          <li key={id}>
            <header>
              <b className="strong">{label}</b>
              <StatusBadge {...BADGES[status]} />
            </header>
            <p className="muted">{detail}</p>
            {next && <p>Next: {next}</p>}
            {link && <ConsoleLink href={link}>Open in Google Cloud</ConsoleLink>}
          </li>
        ))}
      </ul>
    </>
  );
}
