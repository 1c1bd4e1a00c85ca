import type { World } from '#test/world/world.ts';

/** Has the owner write down what a release is meant to do. */
export async function saveHypothesis(
  { call }: Pick<World, 'call'>,
  release: { site_uid: string; id: number },
  hypothesis = 'More people find the page.',
): Promise<void> {
  const { site_uid: siteUid, id: releaseId } = release;
  const { selected } = await call('site.experiments', { siteUid, releaseId });
  await call('site.experimentSave', { siteUid, releaseId, hypothesis, revision: selected!.revision });
}
