import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Session } from '#engine/browser/connection.ts';

/** A file that the page offered. It is gone once its taker has settled. */
export interface Download {
  name: string;
  path: string;
}

export type TakeDownload = (download: Download) => Promise<void>;

/** Hands each file that the page offers to `take`, or refuses them all. `folder` holds them meanwhile. */
export async function handDownloads(root: Session, folder: string, take?: TakeDownload): Promise<void> {
  if (!take) {
    await root.send('Browser.setDownloadBehavior', { behavior: 'deny' });
    return;
  }
  await remove(folder);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const names = new Map<string, string>();
  root.on('Browser.downloadWillBegin', ({ guid, suggestedFilename }) => names.set(guid, suggestedFilename));
  root.on('Browser.downloadProgress', async ({ guid, state }) => {
    if (state === 'inProgress') return;
    const name = names.get(guid)!;
    const path = join(folder, guid);
    names.delete(guid);
    if (state !== 'completed') return;
    await take({ name, path }).finally(() => remove(path));
  });
  await root.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  });
}

/** What a killed process left there, or a virus scanner still holds on to, goes with the next start. */
async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(() => {});
}
