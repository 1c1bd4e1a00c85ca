import { Copy } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../components/pieces/button.tsx';
import { markdown } from './weekly-markdown.ts';
import type { WeeklyEntry } from './weekly-words.ts';

interface CopyReportProps {
  entries: readonly WeeklyEntry[];
  /** There are more sites than these. */
  paged: boolean;
}

export function CopyReport({ entries, paged }: CopyReportProps) {
  const [feedback, setFeedback] = useState('');
  async function copy() {
    try {
      await navigator.clipboard.writeText(markdown(entries));
      setFeedback('Copied as Markdown');
    } catch {
      setFeedback('Couldn’t copy the report. Check clipboard access.');
    }
  }
  return (
    <>
      <span role="status" className="small muted">
        {feedback}
      </span>
      <Button
        size="small"
        icon={Copy}
        tip="Copy this weekly report as Markdown for internal use"
        onClick={copy}
      >
        {paged ? 'Copy this page' : 'Copy report'}
      </Button>
    </>
  );
}
