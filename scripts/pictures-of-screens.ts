import { join } from 'node:path';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { OWNER_CALLER } from '#shared/daemon-registry/daemon-methods.ts';
import { INBOX_SITE_LENSES, WORKSPACE_SCREENS } from '#shared/inbox/inbox-vocabulary.ts';
import { openPage } from '#test/world/open-page.ts';
import type { SeededService } from '#test/world/seeded/serve-seeded.ts';
import { SETTINGS_GROUPS } from '#window/screens/settings/groups.ts';
import { THEMES, takePictures } from './take-pictures.ts';

/** Sites go by their short names here. */
const SITE = 'tidewell-plumbing';
const EVERY_SCREEN = [
  ...WORKSPACE_SCREENS,
  ...INBOX_SITE_LENSES.map((lens) => `site/${SITE}/${lens}`),
  ...SETTINGS_GROUPS.map(({ id, scope }) => `settings/${id}${scope === 'site' ? `?site=${SITE}` : ''}`),
];

/** Takes pictures of the application's real window, on a workspace that is being served. */
export async function picturesOfScreens(
  { dataDir, service }: SeededService,
  folder: string,
  screens: readonly string[] = EVERY_SCREEN,
): Promise<void> {
  const { workspace } = service.context.stores;
  const idOf = (word: string) => getSiteBySlug(workspace, word)?.site_uid ?? word;
  // So that the window follows what each picture asks for.
  await service.dispatcher.dispatch('settings.setTheme', { theme: 'system' }, OWNER_CALLER);
  const { page, close } = await openPage({ dataDir, autoSpawn: false });
  try {
    for (const screen of screens) {
      await page.evaluate(`location.hash = '#/${screen.replace(/[\w-]+/g, idOf)}'`);
      for (const colorScheme of THEMES) {
        await page.emulateMedia({ colorScheme });
        await takePictures(page, join(folder, `${screen.replace(/\W+/g, '-')}-${colorScheme}`));
      }
    }
  } finally {
    await close();
  }
}
