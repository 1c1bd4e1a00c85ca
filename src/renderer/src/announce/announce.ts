import { Listeners } from '../bridge/listeners.ts';

/** "assertive" interrupts what is being read. */
export type Politeness = 'polite' | 'assertive';

const listeners = new Listeners<[text: string, politeness: Politeness]>();

/** Says a sentence to those who can't see the screen. */
export function announce(text: string, politeness: Politeness = 'polite'): void {
  const sentence = text.trim();
  if (sentence) listeners.call(sentence, politeness);
}

export function subscribeAnnouncements(listener: (text: string, politeness: Politeness) => void): () => void {
  return listeners.add(listener);
}
