/*
 * Keeps the state behind bundling work orders into one release and makes both bridge calls for it.
 * A preview asks for a dry run and stores the answer; shipping takes such an answer back, sends
 * its order ids for real and replaces it with the result. Both go through the same act, so they
 * share one busy state.
 */
import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';

type ReleaseBundle = BridgeResult<'workOrders.bundlePr'>;

/** Gathers orders into one release: first as a dry run, whose very orders are then shipped. */
export function useBundle(siteUid: string, selectedId: string | undefined) {
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const [shown, setShown] = useState<ReleaseBundle | null>(null);
  const act = useAct('Failed to bundle Release PR.');
  const notices = useNotices();
  // Ticks win over the order that is open: with none ticked, the selected one is bundled alone,
  // and with neither the list is empty and canBundle is false.
  const chosen = ticked.length > 0 ? ticked : selectedId === undefined ? [] : [selectedId];

  const preview = () =>
    act.run(async () => {
      setShown(await invoke('workOrders.bundlePr', { siteUid, workOrderIds: [...chosen], dryRun: true }));
    });
  // The ids come from the bundle passed in, so ticks changed since the preview do not alter what
  // ships.
  const ship = ({ workOrderIds }: ReleaseBundle) =>
    act.run(async () => {
      const made = await invoke('workOrders.bundlePr', { siteUid, workOrderIds, dryRun: false });
      setShown(made);
      // Reached only when the call has succeeded; a failed one leaves the ticks for another try.
      setTicked([]);
      const { branchName, prUrl, publishPolicy, notes } = made;
      notices.tell(
        prUrl
          ? `Release PR bundled on ${branchName}: ${prUrl}`
          : `Release branch ${branchName} prepared (${publishPolicy}). ${notes}`,
      );
    });
  return {
    ticked,
    tick: (id: string) =>
      setTicked((before) => (before.includes(id) ? before.filter((each) => each !== id) : [...before, id])),
    canBundle: chosen.length > 0,
    isBusy: act.isBusy,
    preview,
    ship,
    shown,
    close: () => setShown(null),
  };
}
export type Bundle = ReturnType<typeof useBundle>;
