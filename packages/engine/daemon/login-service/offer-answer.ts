import { readPreferences, writePreferences } from '../../install/preference-file.ts';

/** Lies in the window's own folder. */
export const SERVICE_PREFS_FILENAME = 'background-service.json';

export type OfferAnswer = 'accepted' | 'declined';

/** What the owner said when asked whether the service should start at login. Any doubt counts as never asked. */
export function readOfferAnswer(file: string): OfferAnswer | null {
  // The first login service there was gave its name to the answer for all of them.
  const { systemdOffer } = Object(readPreferences(file));
  const { answer, answeredAt } = Object(systemdOffer);
  const isAnswer = answer === 'accepted' || answer === 'declined';
  return isAnswer && typeof answeredAt === 'string' ? answer : null;
}

export function writeOfferAnswer(file: string, answer: OfferAnswer): void {
  writePreferences(file, { systemdOffer: { answer, answeredAt: new Date().toISOString() } });
}
