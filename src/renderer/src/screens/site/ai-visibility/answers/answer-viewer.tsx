/*
 * Shows the start of a stored answer as plain text, read through the bridge by its hash. The
 * header names the engine and the prompt, with the first 16 characters of the hash.
 */
import { X } from 'lucide-react';
import type { VisibilityPromptSummary } from '#bridge/calls/visibility-calls.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { IconButton } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { answerSourceNames } from '../../assistant-names.ts';
import styles from './answer-viewer.module.css';

const SHOWN_BYTES = 8192;

interface AnswerViewerProps {
  summary: VisibilityPromptSummary;
  onClose: () => void;
}

/** The beginning of the first saved answer to a prompt. */
export function AnswerViewer({ summary, onClose }: AnswerViewerProps) {
  const { prompt, engine, answerBlobSha256s } = summary;
  // The summary must hold at least one hash. The prompt table keeps to this by offering its button
  // only where the list isn't empty.
  const sha256 = answerBlobSha256s[0]!;
  const { data, error } = useCall('evidence.read', { sha256, offset: 0, limit: SHOWN_BYTES });
  // An error without words of its own still gets a text; otherwise the box would be blank. Below,
  // content wins over a failure, and the loading text shows only while there is neither.
  const failure = error && (inWords(error) || 'Unable to load answer blob.');
  return (
    <Panel className={styles.viewer}>
      <header>
        <h3 className="head">Raw Answer Evidence · {answerSourceNames[engine]}</h3>
        <IconButton icon={X} size="small" label="Close evidence viewer" onClick={onClose} />
      </header>
      <p className="small muted">
        <bdi>{prompt}</bdi> · <span className="mono">sha256:{sha256.slice(0, 16)}…</span>
      </p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so the keyboard has to reach it. */}
      <pre tabIndex={0}>{data?.content ?? failure ?? 'Loading raw evidence blob…'}</pre>
    </Panel>
  );
}
