import { z } from 'zod';

/** Several sites can share a Google property, whose totals are then those of all of them. */

/** Says whose the clicks and impressions are. Absent where they are the site's own. */
export const whoseSearches = { whoseSearches: z.string().exactOptional() };
export interface WhoseSearches {
  whoseSearches?: string;
}

/** Says whose the visits are. Absent where they are the site's own. */
export const whoseVisits = { whoseVisits: z.string().exactOptional() };
export interface WhoseVisits {
  whoseVisits?: string;
}

/** What the totals of clicks and impressions are of */
export function wholeOf(figures: WhoseSearches): 'Whole site' | 'Whole property' {
  return figures.whoseSearches ? 'Whole property' : 'Whole site';
}

/** Both, where there is something to say. */
export function whoseFigures({
  whoseSearches: searches,
  whoseVisits: visits,
}: WhoseSearches & WhoseVisits): string[] {
  return [searches, visits].filter((sentence) => sentence !== undefined);
}

/** The same for clients, who read no property's name: it can be another client's. */
export function whoseForClient(figures: WhoseSearches & WhoseVisits): string[] {
  return [
    figures.whoseSearches &&
      'Google counts this site together with others: its clicks and impressions are those of all of them.',
    figures.whoseVisits &&
      'Google Analytics counts this site together with others: its sessions are those of all of them.',
  ].filter((sentence) => sentence !== undefined);
}
