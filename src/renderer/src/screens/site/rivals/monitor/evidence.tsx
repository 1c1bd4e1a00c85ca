import { ArrowUpRight, TriangleAlert } from 'lucide-react';
import type { CompetitorHistory } from '#shared/competitors/competitor-history.ts';
import type { Rival, RivalMonitor } from '#shared/competitors/rival-monitor.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button, LinkButton } from '../../../../components/pieces/button.tsx';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import { Stamp } from '../stamp.tsx';
import { AnswerCheck } from './answer-check.tsx';
import styles from './evidence.module.css';
import { foldFirstChecks, matchingPage, nextCheck } from './monitor-rules.ts';
import { PageCheck } from './page-check.tsx';
import { SearchCheck } from './search-check.tsx';

interface EvidenceProps {
  rival: Rival;
  report: RivalMonitor;
  /** Absent until it is read, and when it could not be. */
  history: CompetitorHistory | undefined;
  /** Reads the pages' details again; null unless that failed. */
  onRetryPages: (() => void) | null;
}

/** Everything that was saved of one rival, each check beside the one before. */
export function Evidence({ rival, report, history, onRetryPages }: EvidenceProps) {
  const { domain, latestAt, stale, pages, answers } = rival;
  const { timeZone } = report;
  const { shown, folded } = foldFirstChecks(rival);
  return (
    <article aria-label="Rival evidence" className={styles.evidence}>
      <header>
        <h3 className="head" aria-live="polite">
          <bdi>{domain}</bdi>
        </h3>
        <span className="small muted">
          Last check <Stamp at={latestAt} timeZone={timeZone} />
        </span>
      </header>
      {stale && (
        <p className={`${styles.stale} caution`}>
          <TriangleAlert />
          Older data · The latest observation is over {report.staleAfterDays} days old.
        </p>
      )}
      <div className={`${styles.heads} small muted`} aria-hidden="true">
        <span>Evidence</span>
        <span>Earlier</span>
        <span>Latest</span>
      </div>
      <ul className={`${styles.pairs} num`}>
        {pages.map((row) => (
          <PageCheck key={row.row} row={row} page={matchingPage(history, domain, row)} timeZone={timeZone} />
        ))}
        {shown.map((rank) => (
          <SearchCheck key={rank.sample} rank={rank} timeZone={timeZone} />
        ))}
        {answers.map((answer) => (
          <AnswerCheck key={answer.sample} answer={answer} timeZone={timeZone} />
        ))}
      </ul>
      {folded.length > 0 && (
        <Disclosure
          summary={`${plural(folded.length, 'search', 'searches')} with only one ranking check`}
          data-offline-ok=""
        >
          <ul className={`${styles.pairs} num`}>
            {folded.map((rank) => (
              <SearchCheck key={rank.sample} rank={rank} timeZone={timeZone} />
            ))}
          </ul>
        </Disclosure>
      )}
      <Notes rival={rival} report={report} onRetryPages={onRetryPages} />
      <Links rival={rival} siteUid={report.siteUid} />
    </article>
  );
}

function Notes({ rival, report, onRetryPages }: Omit<EvidenceProps, 'history'>) {
  const { omitted, pages, ranks, answers } = rival;
  const { coverage } = report;
  const next = nextCheck(rival);
  const hasUnknown = ranks.some(
    ({ previous, current, previousAt }) => current === null || (previous === null && previousAt !== null),
  );
  return (
    <div className={`${styles.notes} small muted`}>
      {omitted > 0 && (
        <p>{plural(omitted, 'additional result')} hidden. Change counts include those results.</p>
      )}
      {next && (
        <p className={styles.next}>
          <b className="strong">Next check</b> · {next}
        </p>
      )}
      {hasUnknown && <p>An absent position in a saved shortlist doesn’t establish a ranking loss.</p>}
      <p>
        {answers.length > 0
          ? 'Citation rates describe these sampled answers only.'
          : coverage.excludedAnswers === coverage.answers
            ? 'No usable AI answers saved.'
            : 'No matching AI citations in the selected samples.'}
      </p>
      {pages.length > 0 && onRetryPages && (
        <p>
          Page details unavailable.{' '}
          <Button size="small" data-offline-ok="" onClick={onRetryPages}>
            Retry page details
          </Button>
        </p>
      )}
    </div>
  );
}

function Links({ rival, siteUid }: { rival: Rival; siteUid: string }) {
  const openTarget = useOpenTarget();
  if (!openTarget) return null;
  return (
    <div className={styles.links} data-offline-ok="">
      {rival.pages.length > 0 && (
        <LinkButton
          onClick={() =>
            openTarget({ view: 'site', siteUid, lens: 'opportunities', focus: 'competitor-history' })
          }
        >
          All page checks <ArrowUpRight />
        </LinkButton>
      )}
      {rival.answers.length > 0 && (
        <LinkButton
          onClick={() => openTarget({ view: 'site', siteUid, lens: 'ai', focus: 'citation-history' })}
        >
          AI citation history <ArrowUpRight />
        </LinkButton>
      )}
    </div>
  );
}
