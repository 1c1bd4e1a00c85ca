import { FileSearch } from 'lucide-react';
import { useState } from 'react';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';
import { Button } from '../pieces/button.tsx';
import styles from './provenance.module.css';

interface Evidence {
  text: string | null;
  error: string | null;
  isLoading: boolean;
  load: () => void;
}

/** Enough to recognise it by. Evidence can be large. */
const SHOWN_BYTES = 4096;

/** The beginning of a stored piece of evidence, once it is asked for. */
export function useEvidence(sha256: string | null): Evidence {
  /** What was read, and of which evidence: the figure may rest on another by now. */
  const [read, setRead] = useState<{ sha256: string; content: string } | null>(null);
  const { run, isBusy, error } = useAct('Unable to read evidence blob.', { inPlace: true });

  async function load(evidence: string) {
    const { content } = await invoke('evidence.read', { sha256: evidence, offset: 0, limit: SHOWN_BYTES });
    setRead({ sha256: evidence, content });
  }
  return {
    text: read && read.sha256 === sha256 ? read.content : null,
    error,
    isLoading: isBusy,
    load: () => void (sha256 && run(() => load(sha256))),
  };
}

export function EvidenceReader({ text, error, isLoading, load }: Evidence) {
  return (
    <div className={styles.evidence}>
      <Button size="small" icon={FileSearch} disabled={isLoading && 'Loading evidence…'} onClick={load}>
        {isLoading ? 'Loading evidence…' : 'Inspect evidence blob'}
      </Button>
      {error && (
        <p role="alert" className="down">
          {error}
        </p>
      )}
      {text !== null && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so the keyboard has to reach it.
        <pre tabIndex={0} className="mono">
          {text}
        </pre>
      )}
    </div>
  );
}
