import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { Tabs } from '../../../components/pieces/tabs.tsx';
import { LENSES } from '../lenses.ts';
import { SITE_LENS_TITLES } from '../site-lenses.ts';
import { useWorkspace } from '../workspace.ts';
import styles from './site-workspace-header.module.css';

/** The arrow keys pass over a lens without reading all that it shows. */
export function LensTabs({ lenses }: { lenses: readonly InboxSiteLens[] }) {
  const { lens, panelId, onSelectLens } = useWorkspace();
  return (
    <div className={styles.lenses}>
      <Tabs
        label="Site workspace lenses"
        panel={panelId}
        tabs={lenses.map((id) => ({
          id,
          icon: LENSES[id].icon,
          name: SITE_LENS_TITLES[id],
          label: <LensTitle title={SITE_LENS_TITLES[id]} />,
        }))}
        selected={lens}
        onSelect={onSelectLens}
        manual
      />
    </div>
  );
}

/** "Timeline & Verdicts" has room for its first word when the window is narrow. */
function LensTitle({ title }: { title: string }) {
  const [main, more] = title.split(' & ');
  return (
    <span>
      {main}
      {more && <span className={styles.wide}> & {more}</span>}
    </span>
  );
}
