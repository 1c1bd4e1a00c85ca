/*
 * Lays out the section on assistants' answers: the actions, the forms they open, the engine
 * totals, the prompt table and the viewer. The list of summaries comes from the parent and is
 * passed down, while this component holds what is open and which prompt is inspected. Both forms
 * stay mounted and are only hidden, so closing one doesn't lose its state. Picking a row in the
 * table sets `inspected`, which brings up the viewer below it.
 */
import { ChevronDown, ChevronUp, RotateCw, Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { VisibilityPromptSummary } from '#bridge/calls/visibility-calls.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { formatMicros } from '../../../../components/format/money.ts';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { useUsualHeight } from '../../../../components/pieces/use-usual-height.ts';
import { answerSourceNames } from '../../assistant-names.ts';
import { ShareBar } from '../share-bar.tsx';
import { useProvider } from '../use-provider.ts';
import { engineTiles } from './answer-rules.ts';
import { AnswerViewer } from './answer-viewer.tsx';
import styles from './answers.module.css';
import { BatchComposer } from './batch-composer.tsx';
import { OwnAnswerForm } from './own-answer-form.tsx';
import { PromptTable } from './prompt-table.tsx';

interface AnswersProps {
  siteUid: string;
  query: CallAnswer<BridgeResult<'visibility.list'>>;
  onReload: () => void;
}

/** What each assistant answered to each prompt, when it was last asked. */
export function Answers({ siteUid, query, onReload }: AnswersProps) {
  const { collect, isBusy } = useProvider(siteUid);
  // Holds the summary itself, not a key to it, so the viewer keeps showing what was picked even if
  // a reload brings a new list.
  const [inspected, setInspected] = useState<VisibilityPromptSummary | null>(null);
  const { summaries = [], costProof } = query.data ?? {};
  // Prompts whose runs have yet to come in are left out of the tiles, or they would raise the
  // totals as if they had been asked and missed. The table below still lists them.
  const answered = summaries.filter(({ totalRuns }) => totalRuns > 0);
  const [isAdding, setAdding] = useState(false);
  /** Until somebody chooses, it is open where nothing was asked yet. */
  const [planning, setPlanning] = useState<boolean | null>(null);
  // While the list is loading this is false, so the composer doesn't open and shut again for a
  // site that has prompts. After a click `planning` is true or false, and the list no longer has a
  // say.
  const isPlanning = planning ?? (query.data !== undefined && summaries.length === 0);
  // A failed read counts as well: it also ends the wait, and the places below get their final
  // content.
  const isRead = query.data !== undefined || query.error !== undefined;
  // The div is drawn even with no tiles in it, so the place exists before the answers do.
  const tiles = useUsualHeight('assistants', 70, isRead);
  const table = useUsualHeight('assistants’ answers', 260, isRead);
  return (
    <Section
      icon={Sparkles}
      title="AI visibility in ChatGPT and Gemini"
      aria-label="AI visibility in ChatGPT and Gemini"
      note={
        costProof &&
        (costProof.verified ? (
          <StatusBadge
            tone="pass"
            label={`Cost checked · ${formatMicros(costProof.observedUnitMicros)} a sample`}
          />
        ) : (
          <StatusBadge tone="warn" label="Run the 2-prompt cost check before the full run" />
        ))
      }
      actions={
        <IconButton icon={RotateCw} size="small" label="Reload AI visibility telemetry" onClick={onReload} />
      }
    >
      <div className={styles.acts}>
        <Button
          size="small"
          look={isPlanning ? undefined : 'primary'}
          aria-expanded={isPlanning}
          onClick={() => setPlanning(!isPlanning)}
        >
          Plan a run (priced first, US$0)
          {isPlanning ? <ChevronUp /> : <ChevronDown />}
        </Button>
        <Button size="small" aria-expanded={isAdding} onClick={() => setAdding(!isAdding)}>
          Add a Claude or Perplexity answer (US$0)
        </Button>
        <Button size="small" disabled={isBusy} onClick={collect}>
          Collect finished results (US$0)
        </Button>
      </div>
      <OwnAnswerForm siteUid={siteUid} hidden={!isAdding} onClose={() => setAdding(false)} />
      <div {...tiles}>{answered.length > 0 && <EngineTiles summaries={answered} />}</div>
      <BatchComposer siteUid={siteUid} hidden={!isPlanning} isCostKnown={costProof?.verified ?? false} />
      <div {...table}>
        <PromptTable query={query} summaries={summaries} onInspect={setInspected} />
      </div>
      {inspected && <AnswerViewer summary={inspected} onClose={() => setInspected(null)} />}
    </Section>
  );
}

/**
 * One tile for each engine. With 4 prompts, 3 of them mentioned and 1 cited, it reads "Mentioned 3
 * / 4 · 1 cited" and the bar is filled by 3 of 4. A single cited prompt is enough for the 'pass'
 * tone.
 */
function EngineTiles({ summaries }: { summaries: readonly VisibilityPromptSummary[] }) {
  return (
    <div className={styles.tiles}>
      <p className="small muted">
        Prompt totals include all saved locations and manual imports in this view.
      </p>
      <ul>
        {engineTiles(summaries).map(({ engine, prompts, mentioned, cited }) => (
          <li key={engine}>
            <span className={styles.line}>
              <b className="strong">{answerSourceNames[engine]}</b>
              <span className="small muted num">
                Mentioned {mentioned} / {prompts} · {cited} cited
              </span>
            </span>
            <ShareBar part={mentioned} whole={prompts} tone={cited > 0 ? 'pass' : 'data'} />
          </li>
        ))}
      </ul>
    </div>
  );
}
