import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { chooseFolder } from '../../../components/pieces/choose-path.ts';
import type { Confirm } from '../../../components/pieces/use-confirm.tsx';

type Match = BridgeResult<'sites.matchRepos'>['matched'][number];

/** Finds the code folders of all sites in a folder, which is asked for once. */
export function useMatchRepositories(confirm: Confirm, onMatched: (matched: Match[]) => void) {
  const notices = useNotices();
  const matching = useAct('Repo auto-match failed.');
  const [scanned, setScanned] = useState<string | null>(null);

  return () =>
    matching.run(async () => {
      const folder = scanned ?? (await chooseFolder('Choose code folder to scan'));
      if (folder === null) return;
      setScanned(folder);
      const isMeant = await confirm({
        title: 'Match code folders to sites?',
        body: (
          <>
            {PRODUCT_NAME} looks in <span className="mono">{folder}</span> for code folders whose website
            matches a site’s domain, and sets each matching site’s code folder to the one it finds. This
            changes every matching site in the workspace, not only this one, and replaces a folder that was
            set by hand.
          </>
        ),
        confirmLabel: 'Match and save',
        tone: 'caution',
      });
      if (!isMeant) return;
      const { matched } = await invoke('sites.matchRepos', { scanDirs: [folder] });
      notices.tell(`Matched ${matched.length} local repository path(s) by domain.`);
      onMatched(matched);
    });
}
