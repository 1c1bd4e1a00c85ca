import { Copy } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../components/pieces/button.tsx';
import { markdown } from './weekly-markdown.ts';
import type { WeeklyEntry } from './weekly-words.ts';

interface CopyReportProps {
  entries: readonly WeeklyEntry[];
  /** There are more sites than those on this page. */
  isPaged: boolean;
}

/** Copies the report, and goes on saying so until there is a newer one: then the copy is out of date. */
export function CopyReport({ entries, isPaged }: CopyReportProps) {
  const [outcome, setOutcome] = useState('');
  async function copy() {
    try {
      await navigator.clipboard.writeText(markdown(entries));
      setOutcome('Copied as Markdown');
    } catch {
      setOutcome('Couldn’t copy the report. Check clipboard access.');
    }
  }
  return (
    <>
      <span role="status" className="small muted">
        {outcome}
      </span>
      <Button
        size="small"
        icon={Copy}
        tip="Copy this weekly report as Markdown for internal use"
        onClick={copy}
      >
        {isPaged ? 'Copy this page' : 'Copy report'}
      </Button>
    </>
  );
}
