/*
 * Lists the prompts with their engine, confidence, matched names, competitors and a way to the
 * stored answer. The rows come in ready-made, and `query` serves only to word an empty table.
 * Several cells first ask whether there are results yet, so that a prompt still waiting doesn't
 * look like one that found nothing. Inspecting a row hands its whole summary back to the parent,
 * which shows the viewer.
 */
import { FileText } from 'lucide-react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { VisibilityPromptSummary } from '#bridge/calls/visibility-calls.ts';
import type { CallAnswer } from '../../../../bridge/use-call.ts';
import { emptyListText } from '../../../../components/format/empty-list-text.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import { type Column, Table } from '../../../../components/pieces/table.tsx';
import { answerSourceNames } from '../../assistant-names.ts';
import { confidenceTone } from './answer-rules.ts';
import styles from './prompt-table.module.css';
import { RunPipStrip } from './run-pip-strip.tsx';

interface PromptTableProps {
  query: CallAnswer<BridgeResult<'visibility.list'>>;
  summaries: readonly VisibilityPromptSummary[];
  onInspect: (summary: VisibilityPromptSummary) => void;
}

/**
 * Applies to both the matched names and the competitors, to keep a row short.
 */
const SHOWN_NAMES = 2;

/**
 * A row is told apart by four fields together, as the same prompt can stand there for another
 * engine, place or batch. Written as JSON, the parts keep their bounds: ["a b","c"] and ["a","b
 * c"] stay different, where joined with spaces they would be one key.
 */
export function PromptTable({ query, summaries, onInspect }: PromptTableProps) {
  return (
    <Table
      label="AI answer prompts"
      columns={columnsOf(onInspect)}
      rows={summaries}
      rowKey={({ batchId, engine, locationCode, prompt }) =>
        JSON.stringify([batchId, engine, locationCode, prompt])
      }
      instead={emptyListText(
        query,
        'The AI answers could not be read.',
        'Loading the AI answers…',
        'No multi-sample LLM visibility observations yet. Run a 2-prompt cost proof or import Claude / Perplexity evidence above.',
      )}
    />
  );
}

/**
 * A function and not a constant, because the last column's button needs `onInspect`.
 */
function columnsOf(onInspect: PromptTableProps['onInspect']): Column<VisibilityPromptSummary>[] {
  return [
    {
      id: 'prompt',
      heading: 'Prompt',
      least: 196,
      cell: ({ prompt }) => <b className={`strong ${styles.prompt}`}>{prompt}</b>,
    },
    { id: 'engine', heading: 'Engine', width: 142, cell: ({ engine }) => answerSourceNames[engine] },
    {
      id: 'confidence',
      heading: 'Confidence',
      width: 212,
      cell: (summary) => <Confidence summary={summary} />,
    },
    {
      id: 'matches',
      heading: 'Entity Matches',
      least: 160,
      cell: ({ matchedEntities: names, totalRuns }) => {
        // Has to come before the check for no names: without runs that list says nothing about the
        // site.
        if (totalRuns === 0) return <Awaited />;
        if (names.length === 0) return <NullValue reason="Site entity not matched in answers" />;
        // With 5 names the cell shows the first 2 and "+3", and the title has them all. With 2 or
        // fewer this is 0 or less, and nothing is added.
        const more = names.length - SHOWN_NAMES;
        return (
          <span className="clip up" title={names.join(', ')}>
            {names.slice(0, SHOWN_NAMES).join(', ')}
            {more > 0 && ` +${more}`}
          </span>
        );
      },
    },
    {
      id: 'competitors',
      heading: 'Top Cited Competitors',
      least: 180,
      cell: ({ topCompetitors, totalRuns }) => {
        if (totalRuns === 0) return <Awaited />;
        // Takes the first two in the order given, as in "A (3) · B (1)". Unlike the names, any
        // further ones are neither counted nor put in the title.
        const named = topCompetitors.slice(0, SHOWN_NAMES).map(({ entity, count }) => `${entity} (${count})`);
        // Joining an empty list gives an empty text, which is how "None" comes to stand for no
        // competitors.
        const text = named.join(' · ') || 'None';
        return (
          <span className="clip" title={text}>
            {text}
          </span>
        );
      },
    },
    {
      id: 'evidence',
      heading: 'Evidence',
      figure: true,
      pinned: true,
      width: 148,
      // The viewer reads the first hash without a check, so the button must not appear where there
      // is none.
      cell: (summary) =>
        summary.answerBlobSha256s.length > 0 ? (
          <Button
            size="small"
            look="quiet"
            icon={FileText}
            aria-label={`Inspect Answer for “${summary.prompt}” (${answerSourceNames[summary.engine]})`}
            onClick={() => onInspect(summary)}
          >
            Inspect Answer
          </Button>
        ) : (
          <NullValue reason="No answer blob attached" />
        ),
    },
  ];
}

/** The answers were bought, and have yet to come. */
function Awaited() {
  return <NullValue kind="pending" reason="Sample runs pending collection" />;
}

/**
 * Puts the pips beside the label, with the tone worked out from the same summary. The number of
 * cited runs is added only above 0, as in "2/3 runs · 1 cited".
 */
function Confidence({ summary }: { summary: VisibilityPromptSummary }) {
  const { confidenceLabel, citedCount } = summary;
  // A summary without a label is shown as still waiting, with neither pips nor badge.
  if (!confidenceLabel) return <Awaited />;
  return (
    <span className={styles.confidence}>
      <RunPipStrip summary={summary} />
      <StatusBadge
        tone={confidenceTone(summary)}
        icon="none"
        label={citedCount > 0 ? `${confidenceLabel} · ${citedCount} cited` : confidenceLabel}
      />
    </span>
  );
}
