/*
 * Holds the two acts on a release that change it through the bridge: switching its route freeze
 * and signing off its verdict. Both run inside useAct with the words for a failure, and give their
 * notice only after the call has come through.
 */
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { verdictMeta } from '../../../../components/format/labels.ts';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';

export const CALLS = ['worked', 'inconclusive', 'regressed'] as const;

interface FreezeWords {
  failed: string;
  lifted: (label: string) => string;
  /** When absent, a list that shows the freeze says it. */
  frozen?: (label: string) => string;
}

/**
 * Used when the caller brings no words. They are replaced as a whole, not merged, so a caller that
 * leaves out frozen gets no notice for it.
 */
const FREEZE_WORDS: FreezeWords = {
  failed: 'Could not update freeze state.',
  lifted: (label) => `Lifted route freeze on "${label}".`,
  frozen: (label) => `Activated route freeze on "${label}".`,
};

/** Puts the freeze of a release on, or lifts it. A lifted one can be put back from the notice. */
export function useToggleFreeze({ failed, lifted, frozen } = FREEZE_WORDS) {
  const act = useAct(failed);
  const notices = useNotices();
  // Named, because the undo below calls it again.
  return function toggleFreeze(release: Pick<ReleaseCard, 'id' | 'label' | 'frozen'>) {
    // The state as the caller saw it decides the direction; the call sends the wanted state, not a
    // mere flip.
    const { id, label, frozen: wasFrozen } = release;
    return act.run(async () => {
      await invoke('releases.toggleFreeze', { releaseId: id, freezeActive: !wasFrozen });
      // Without words for it, a freeze clears the notice, which might still say that it was
      // lifted.
      if (!wasFrozen) return frozen ? notices.tell(frozen(label)) : notices.clear('notice');
      // The release passed in still says it is frozen, so the undo states the new situation
      // itself: frozen false makes the next call send freezeActive true.
      const undo = () => toggleFreeze({ id, label, frozen: false });
      notices.tell(lifted(label), { undo });
    });
  };
}

/** Records what the owner makes of a release, once that is confirmed. */
export function useSignOff(confirm: Confirm) {
  const act = useAct('Could not sign off verdict.');
  const notices = useNotices();
  return async (release: Pick<ReleaseCard, 'id' | 'label'>, verdict: (typeof CALLS)[number]) => {
    const { id, label } = release;
    const word = verdictMeta(verdict).label;
    const isSure = await confirm({
      tone: 'caution',
      title: `Sign off “${label}” as ${word}?`,
      body: 'The verdict is saved for this release with the evidence shown on its card, and the release’s route freeze is lifted.',
      confirmLabel: `Sign off as ${word}`,
    });
    // Nothing is sent or announced unless the owner agrees.
    if (!isSure) return;
    await act.run(async () => {
      await invoke('releases.signOff', { releaseId: id, verdict });
      notices.tell(`Signed off "${label}" as ${word}.`);
    });
  };
}
