/*
 * Lists the releases of a site and holds the form to log a new one. Releases come from
 * useReleases, while the open form lives in the draft of useReleaseDraft, so the button here and
 * other callers of that hook open the same form. One confirm dialog is created here and shared by
 * the cards, which receive only the function that asks.
 */
import { Plus } from 'lucide-react';
import { useRef } from 'react';
import { inWords } from '../../../../bridge/in-words.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { useReleases } from '../../../../components/site/site-queries.ts';
import { LensError } from '../../lens-error.tsx';
import type { LensProps } from '../../lenses.ts';
import { AwaitingReleaseCard } from './awaiting-release-card.tsx';
import { LogReleaseForm } from './log-release-form.tsx';
import { ReleaseCard } from './release-card.tsx';
import { useReleaseDraft } from './release-draft.ts';
import styles from './release-list.module.css';

/** What was changed on the site, and what came of it. */
export function ReleaseList({ siteUid }: LensProps) {
  const { data, error, loading, reload } = useReleases(siteUid);
  const { draft, toggle, close } = useReleaseDraft();
  const { confirm, dialog } = useConfirm();
  // Kept so that the focus has somewhere to go when the form closes.
  const opener = useRef<HTMLButtonElement>(null);
  // Before any data is there both fall back, the total to the length of the empty list, so isCut
  // is false and no note about a shortened list appears.
  const { releases = [], total = releases.length } = data ?? {};
  const isCut = total > releases.length;

  // Closing removes the form along with whatever had the focus inside it, so the focus goes back
  // to the button that opens it. preventScroll keeps the page where the reader left it.
  function closeForm() {
    close();
    opener.current?.focus({ preventScroll: true });
  }
  // An error doesn't hide releases that are already there: it stands above them. The line for an
  // empty list is left out on an error, as it would claim that nothing was logged.
  return (
    <Section
      title="Releases and their before-and-after results"
      aria-label="Releases and verdicts"
      actions={
        <Button ref={opener} size="small" icon={Plus} aria-expanded={draft !== null} onClick={toggle}>
          Log Release
        </Button>
      }
    >
      {draft && (
        <LogReleaseForm
          siteUid={siteUid}
          fromChange={draft === 'manual' ? null : draft}
          onClose={closeForm}
        />
      )}
      {error && <LensError what="the release log" message={inWords(error)} onRetry={reload} />}
      {releases.length > 0 ? (
        <div className={styles.releases} data-complete={!isCut}>
          {releases.map((release) =>
            release.awaitingDeployment ? (
              <AwaitingReleaseCard key={release.id} release={release} />
            ) : (
              <ReleaseCard key={release.id} release={release} confirm={confirm} />
            ),
          )}
        </div>
      ) : (
        !error && (
          <p className="muted">
            {loading && !data
              ? 'Loading releases…'
              : 'No releases logged yet. Log a release to mark it on the timeline and compare the weeks before and after it.'}
          </p>
        )
      )}
      {isCut && (
        <p className="small muted">
          The newest {formatInt(releases.length)} of {formatInt(total)} releases are listed.
        </p>
      )}
      {dialog}
    </Section>
  );
}
