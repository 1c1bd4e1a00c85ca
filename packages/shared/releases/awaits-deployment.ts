import type { SiteReleaseRecord } from '../daemon-registry/outputs/releases.ts';
import type { ReleaseVerdictCard } from './release-verdict-card.ts';

/** Whether it is a merged pull request of which nobody has said yet that it went live. */
export function awaitsDeployment(
  { detection_source, verdict_signed_at }: SiteReleaseRecord,
  card: ReleaseVerdictCard | undefined,
): boolean {
  return detection_source === 'pr_merge' && !card && !verdict_signed_at;
}
