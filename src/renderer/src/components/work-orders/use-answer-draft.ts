import { useState } from 'react';

/** What was typed and not sent yet, by question: it outlives every form. */
const drafts = new Map<string, string>();

/** The text of an answer, which is there again when the question is come back to. */
export function useAnswerDraft(question: string): [text: string, change: (text: string) => void] {
  const [, redraw] = useState('');
  return [
    drafts.get(question) ?? '',
    (text) => {
      if (text) drafts.set(question, text);
      else drafts.delete(question);
      redraw(text);
    },
  ];
}
