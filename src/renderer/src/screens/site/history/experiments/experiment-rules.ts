import type { ExperimentCheckpoint, SiteExperiment } from '#shared/history/site-experiments.ts';
import { plural } from '../../../../components/format/figures.ts';

/** A hypothesis as it is being written, with what it was begun from. */
export interface HypothesisDraft {
  releaseId: number;
  revision: string;
  text: string;
}

const EDITABLE: readonly ExperimentCheckpoint['state'][] = ['ready', 'incomplete', 'waiting'];

export function isEditable({ checkpoints }: Pick<SiteExperiment, 'checkpoints'>): boolean {
  const [first] = checkpoints;
  return first !== undefined && EDITABLE.includes(first.state);
}

/** Someone else has saved meanwhile, so that saving would undo it. */
export function hasChangedUnder(
  draft: HypothesisDraft,
  item: Pick<SiteExperiment, 'releaseId' | 'revision'> | null,
): boolean {
  return item === null || item.releaseId !== draft.releaseId || item.revision !== draft.revision;
}

/** Whose clicks are compared. */
export function scopeOf({ scope, prefixes }: Pick<SiteExperiment, 'scope' | 'prefixes'>): string {
  if (scope === 'invalid') return 'Page scope unavailable';
  if (prefixes.length > 0) return `Worldwide page clicks · ${prefixes.join(', ')}`;
  const country = /^country:(.*)/s.exec(scope)?.[1];
  return country === undefined ? 'Worldwide property clicks' : `Property clicks · ${country.toUpperCase()}`;
}

/** Null while it isn't known. */
export function changeOf({ state, before, after }: ExperimentCheckpoint): number | null {
  if (state !== 'ready' || before.clicks === null || after.clicks === null) return null;
  return after.clicks - before.clicks;
}

export function changeInWords(change: number): string {
  if (change === 0) return 'No change';
  return `${change > 0 ? '+' : '−'}${plural(Math.abs(change), 'click')}`;
}
