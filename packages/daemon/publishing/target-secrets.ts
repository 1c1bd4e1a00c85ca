import { createHash } from 'node:crypto';
import { getPublishTarget } from '#engine/storage/workspace/publish-targets.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { readForm } from '#shared/read-form.ts';
import {
  PUBLISH_SECRET_SCHEMAS,
  type PublishPlace,
  type PublishSecretOf,
  type PublishTargetKind,
} from '#shared/reports/publish-targets.ts';
import type { ServiceContext } from '../service-context.ts';
import { placeKey } from './place-key.ts';
import { standingReports } from './publication-records.ts';
import { placeOf } from './stored-target.ts';

/**
 * The keyring's name for a target's secret. Each place that a target ever led to has its own, so that what was published
 * there can still be taken down.
 */
export function secretName(targetId: string, place: PublishPlace): string {
  const digest = createHash('sha256').update(placeKey(place)).digest('hex');
  return `publish-target-${targetId}-${digest.slice(0, 16)}`;
}

/** Null when there is none. */
export async function readTargetSecret<Kind extends PublishTargetKind>(
  { secrets }: ServiceContext,
  targetId: string,
  place: PublishPlace & { kind: Kind },
): Promise<PublishSecretOf<Kind> | null> {
  const saved = await secrets.read(secretName(targetId, place));
  return readForm(PUBLISH_SECRET_SCHEMAS[place.kind], saved) as PublishSecretOf<Kind> | null;
}

export async function requireTargetSecret<Kind extends PublishTargetKind>(
  service: ServiceContext,
  targetId: string,
  place: PublishPlace & { kind: Kind },
): Promise<PublishSecretOf<Kind>> {
  const secret = await readTargetSecret<Kind>(service, targetId, place);
  if (secret) return secret;
  throw new AppError(
    'unauthorized',
    'There is no key for this publish target in the system keyring.',
    { reason: 'no_target_secret' },
    'Enter the target again in Settings › Reports and publishing, under the same name and with its key.',
  );
}

/** Deletes the secret of a place that the target has left, once nothing is public there any more. */
export async function forgetLeftPlace(
  { stores: { workspace }, secrets }: ServiceContext,
  targetId: string,
  place: PublishPlace,
): Promise<void> {
  const target = getPublishTarget(workspace, targetId);
  const now = target && placeOf(target);
  const needed = standingReports(workspace)
    .filter(({ publication }) => publication.targetId === targetId)
    .map(({ publication }) => publication.place);
  if (now) needed.push(now);
  if (needed.some((each) => placeKey(each) === placeKey(place))) return;
  // Nobody uses it any more, so a keyring that is locked just now holds up nothing.
  await secrets.remove(secretName(targetId, place)).catch(() => {});
}
