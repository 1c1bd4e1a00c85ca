/*
 * Lets the reader pick a release, compare the clicks around it and keep a hypothesis about it.
 * ExperimentsPanel holds the state: the chosen release, the last answer and the draft, which when
 * present swaps Hypothesis for HypothesisForm. Saving and removing share one path, which sends the
 * revision that was read and puts the service's answer in place of the old one. A failed save
 * reads the data again and leaves the draft open.
 */
import { type ReactNode, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { SiteExperiments as Experiments, SiteExperiment } from '#shared/history/site-experiments.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { NoticeBoard } from '../../../../acts/notice-board.tsx';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import { Button, LinkButton } from '../../../../components/pieces/button.tsx';
import type { ConfirmRequest } from '../../../../components/pieces/confirm-dialog.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import { useOpenTarget } from '../../../../navigation/open-target.ts';
import type { LensProps } from '../../lenses.ts';
import { Checkpoint } from './checkpoint.tsx';
import { type HypothesisDraft, hasChangedUnder, isEditable, scopeOf } from './experiment-rules.ts';
import { Hypothesis } from './hypothesis.tsx';
import { HypothesisForm } from './hypothesis-form.tsx';
import styles from './site-experiments.module.css';

interface SiteExperimentsProps extends LensProps {
  /** Absent shows the one that the service would. */
  releaseId: number | undefined;
}

const REMOVAL: ConfirmRequest = {
  title: 'Remove this hypothesis?',
  body: 'The release and its comparisons will stay available.',
  irreversible: 'The saved hypothesis and its timestamp will be removed.',
  confirmLabel: 'Remove hypothesis',
};

/** What each release was meant to do, and the clicks before and after it. It tells by itself what came of its acts. */
export function SiteExperiments(props: SiteExperimentsProps) {
  // The board has to wrap the panel from outside, because the panel itself calls useNotices and so
  // must be beneath it.
  return (
    <NoticeBoard>
      <ExperimentsPanel {...props} />
    </NoticeBoard>
  );
}

function ExperimentsPanel({ siteUid, releaseId: asked }: SiteExperimentsProps) {
  // The prop is only the starting value; later changes to it don't move the selection unless the
  // component mounts afresh.
  const [releaseId, setReleaseId] = useState(asked);
  /** The last answer, so that the list of releases stays while another one is read */
  const [held, setHeld] = useState<Experiments>();
  // Null means that the form is closed. An open draft also locks the list of releases, so the text
  // can't end up under another one.
  const [draft, setDraft] = useState<HypothesisDraft | null>(null);
  const refreshButton = useRef<HTMLButtonElement>(null);
  // The held answer fills in only while data is undefined, so it gives way as soon as the new
  // answer arrives. Without a chosen release the id is left out of the request altogether.
  const {
    data = held,
    error,
    loading,
    stale,
    reload,
    show: showAnswer,
  } = useCall(
    'site.experiments',
    { siteUid, ...(releaseId && { releaseId }) },
    { siteUid, invalidateDomains: ['timeline', 'sites', 'runs'] },
  );
  const act = useAct('Could not save the hypothesis.');
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const selected = data?.selected ?? null;
  // Keeps one release's details from showing under another's name. After a switch from release 3
  // to release 5, the held answer still has 3 selected, so item is null until the answer for 5
  // comes, while the list already shows 5. With no id chosen, whatever the service selected is
  // accepted.
  const item = releaseId === undefined || selected?.releaseId === releaseId ? selected : null;
  // Not while it is read again, or a click would be lost: the service refuses what was changed since.
  const isBusy = stale || error !== undefined || act.isBusy;

  function clearNotices() {
    notices.clear('notice');
    notices.clear('failure');
  }
  // The present answer must be held along with the new id, since another id means another request,
  // and without it the list would disappear during the read.
  function show(id: number) {
    setHeld(data);
    setReleaseId(id);
  }
  // Clears the notices as well, because they speak of the release being left. A save calls show
  // directly instead, as it has its own notice to give.
  function choose(id: number) {
    show(id);
    clearNotices();
  }
  function refresh() {
    // With an error and nothing to show, the chosen release may be what fails, so the choice is
    // dropped and the next read asks for the service's own. If an item is still in view, both the
    // choice and the draft are kept.
    if (error && !item) {
      setReleaseId(undefined);
      setDraft(null);
    }
    reload();
  }
  /** What had the keyboard has gone, so it goes on from the button that is always there. */
  function close() {
    // An ordinary state update would be applied later; flushSync removes the form from the page
    // before the next line moves the focus.
    flushSync(() => setDraft(null));
    refreshButton.current?.focus();
  }
  function cancel() {
    clearNotices();
    close();
  }

  // A null hypothesis means removal. The revision comes from the item on screen, and for a draft
  // it equals the one it was begun from, because the form can't be saved once hasChangedUnder
  // finds a difference.
  async function save({ releaseId: id, revision }: SiteExperiment, hypothesis: string | null) {
    notices.clear('notice');
    const isSaved = await act.run(async () => {
      // The next change needs the new revision, which may be wanted before the service tells of this one.
      showAnswer(await invoke('site.experimentSave', { siteUid, releaseId: id, hypothesis, revision }));
    });
    if (isSaved) {
      // Fixes the choice on the saved release, which matters when none was chosen: otherwise the
      // next read could bring whichever release the service prefers.
      show(id);
      notices.tell(hypothesis === null ? 'Hypothesis removed.' : 'Hypothesis saved.');
      // Reached only after a successful save. On failure the form stays open with its text, and
      // the reload shows whether the saved experiment has changed. After a removal there is no
      // draft to drop, but the focus still has to move, as the Remove button is gone.
      close();
    } else reload();
  }
  async function remove(experiment: SiteExperiment) {
    // Turning down the dialog ends here, with nothing sent and no notice.
    if (await confirm(REMOVAL)) await save(experiment, null);
  }

  return (
    <Section
      title="Release experiments"
      aria-label="Release experiments"
      data-focus="site-experiments"
      actions={
        <>
          {data && selected && (
            <SelectField
              layout="bare"
              label="All releases"
              data-offline-ok=""
              disabled={draft !== null || act.isBusy}
              options={data.releases.map(({ id, date, label, tracked }) => ({
                value: String(id),
                label: `${tracked ? 'Tracking · ' : ''}#${id} · ${formatCalendarDate(date)} · ${label}`,
              }))}
              value={String(releaseId ?? selected.releaseId)}
              onChange={(id) => choose(Number(id))}
            />
          )}
          <Button
            ref={refreshButton}
            size="small"
            disabled={(loading || act.isBusy) && 'This is under way.'}
            onClick={refresh}
          >
            Refresh
          </Button>
        </>
      }
    >
      <ReadState
        error={error && inWords(error)}
        isStale={stale && data !== undefined}
        isFirst={loading && !item}
      />
      {data && !selected && (
        <TimelineLine siteUid={siteUid} focus={null} link="Open timeline">
          Log a release to compare search clicks 7, 14 and 28 days later.
        </TimelineLine>
      )}
      {item && (
        <TimelineLine siteUid={siteUid} focus={inboxFocus.release(item.releaseId)} link="View release">
          {scopeOf(item)}
          {item.signedVerdict && ` · Signed verdict · ${verdictMeta(item.signedVerdict).label}`}
        </TimelineLine>
      )}
      {item?.notice && <p role="status">{item.notice}</p>}
      {draft ? (
        <HypothesisForm
          draft={draft}
          saved={item?.hypothesis ?? null}
          hasChanged={hasChangedUnder(draft, item)}
          cannotSave={isBusy || !item || !isEditable(item)}
          isSaving={act.isBusy}
          onChange={(text) => setDraft({ ...draft, text })}
          onSave={() => item && save(item, draft.text.trim())}
          onCancel={cancel}
        />
      ) : (
        item && (
          <Hypothesis
            item={item}
            disabled={isBusy}
            onEdit={() => {
              clearNotices();
              // The revision is copied when editing starts. If a later read brings another, say
              // "b" where the draft has "a", the form warns and refuses to save but keeps the
              // text. A hypothesis not yet written starts as an empty string, as the field needs
              // text.
              setDraft({ releaseId: item.releaseId, revision: item.revision, text: item.hypothesis ?? '' });
            }}
            onRemove={() => remove(item)}
          />
        )
      )}
      <div className={styles.notices}>
        <NoticeBanners />
      </div>
      {item && !item.notice && <Checkpoints item={item} />}
      {dialog}
    </Section>
  );
}

interface ReadStateProps {
  error: string | undefined;
  isStale: boolean;
  isFirst: boolean;
}

/**
 * Tells one thing at a time, the most pressing first: an error, then a stale answer, then a first
 * read. A read that happens while an item is in view adds no line.
 */
function ReadState({ error, isStale, isFirst }: ReadStateProps) {
  if (error !== undefined) {
    return (
      <p role="alert" className="down">
        {error}
      </p>
    );
  }
  // The caller sets this only when there is an answer on screen, so the sentence has a comparison
  // to refer to.
  if (isStale) {
    return (
      <p role="status" className="muted">
        Saved comparison. Reconnect to change this experiment.
      </p>
    );
  }
  return (
    isFirst && (
      <p role="status" className={styles.reading}>
        Checking release dates…
      </p>
    )
  );
}

interface TimelineLineProps extends LensProps {
  /**
   * Null opens the timeline as a whole; otherwise it names the release to go to.
   */
  focus: string | null;
  link: string;
  children: ReactNode;
}

/** A line that leads to the releases on the timeline. */
function TimelineLine({ siteUid, focus, link, children }: TimelineLineProps) {
  // Without navigation the sentence stays and only its link is left out.
  const openTarget = useOpenTarget();
  return (
    <p className={styles.line}>
      <span className="muted">{children}</span>
      {openTarget && (
        <LinkButton arrow onClick={() => openTarget({ view: 'site', siteUid, lens: 'timeline', focus })}>
          {link}
        </LinkButton>
      )}
    </p>
  );
}

/**
 * Checkpoints are keyed by their days, so a release can have only one of each length. The caller
 * leaves this out when the item has a notice, which then stands in place of the comparisons.
 */
function Checkpoints({ item: { releaseId, releaseDate, checkpoints } }: { item: SiteExperiment }) {
  return (
    <>
      <ol aria-label="Release checkpoints" className={styles.checkpoints}>
        {checkpoints.map((checkpoint) => (
          <Checkpoint key={checkpoint.days} checkpoint={checkpoint} releaseId={releaseId} />
        ))}
      </ol>
      <p className="small muted prose">
        These periods exclude {formatCalendarDate(releaseDate)}, the release day. Each comparison requires
        complete, final Search Console days in Pacific time. Other changes may also affect clicks.
      </p>
    </>
  );
}
