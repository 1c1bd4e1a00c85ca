/*
 * Supplies the sign-off of a release: the hook returns a function that asks first, then saves the
 * verdict and gives notice of it. Its caller brings the confirm.
 */
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';

/**
 * Both the order of the buttons on a card and, through the type below, the verdicts that can be
 * signed off.
 */
export const OWNER_VERDICTS = ['worked', 'inconclusive', 'regressed'] as const;

/** Records what the owner makes of a release, once that is confirmed. */
export function useSignOff(confirm: Confirm) {
  const act = useAct('Could not sign off verdict.');
  const notices = useNotices();
  return async (release: Pick<ReleaseCard, 'id' | 'label'>, verdict: (typeof OWNER_VERDICTS)[number]) => {
    const { id, label } = release;
    const word = verdictMeta(verdict).label;
    // Asked outside the act, so that it begins only once the owner has agreed.
    const isSure = await confirm({
      tone: 'caution',
      title: `Sign off “${label}” as ${word}?`,
      body: 'The verdict is saved for this release with the evidence shown on its card, and the release’s route freeze is lifted.',
      confirmLabel: `Sign off as ${word}`,
    });
    if (!isSure) return;
    await act.run(async () => {
      await invoke('releases.signOff', { releaseId: id, verdict });
      // Reached only if the call above didn't throw.
      notices.tell(`Signed off "${label}" as ${word}.`);
    });
  };
}
