import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { useNotices } from '../../acts/notices.ts';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';

interface FreezeWords {
  failed: string;
  lifted: (label: string) => string;
  /** When absent, a list that shows the freeze says it. */
  frozen?: (label: string) => string;
}

/** Puts the freeze of a release on, or lifts it. A lifted one can be put back from the notice. */
export function useToggleFreeze({ failed, lifted, frozen }: FreezeWords) {
  const act = useAct(failed);
  const notices = useNotices();
  return function toggleFreeze(release: Pick<ReleaseCard, 'id' | 'label' | 'frozen'>) {
    const { id, label, frozen: wasFrozen } = release;
    return act.run(async () => {
      await invoke('releases.toggleFreeze', { releaseId: id, freezeActive: !wasFrozen });
      if (!wasFrozen) return frozen ? notices.tell(frozen(label)) : notices.clear('notice');
      const undo = () => toggleFreeze({ id, label, frozen: false });
      notices.tell(lifted(label), { undo });
    });
  };
}
