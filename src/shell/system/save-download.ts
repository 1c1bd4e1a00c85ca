import { constants } from 'node:fs';
import { copyFile, mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join, parse } from 'node:path';
import type { Download } from '../window/downloads.ts';

/** Puts a file that the page offered where the person's downloads are, beside any of the same name. */
export async function saveDownload({ name, path }: Download): Promise<string> {
  const folder = await downloadsFolder();
  await mkdir(folder, { recursive: true });
  const { name: stem, ext } = parse(basename(name));
  for (let copy = 0; ; copy += 1) {
    const place = join(folder, copy === 0 ? stem + ext : `${stem} (${copy})${ext}`);
    try {
      await copyFile(path, place, constants.COPYFILE_EXCL);
      return place;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

/** Linux desktops name the folder in the person's language, and keep its name in a file. */
async function downloadsFolder(): Promise<string> {
  const usual = join(homedir(), 'Downloads');
  if (process.platform === 'win32' || process.platform === 'darwin') return usual;
  const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  const named = await readFile(join(config, 'user-dirs.dirs'), 'utf8').catch(() => '');
  const folder = /^XDG_DOWNLOAD_DIR="(\$HOME\/|\/)(.+)"$/m.exec(named);
  return folder ? join(folder[1] === '/' ? '/' : homedir(), folder[2]!) : usual;
}
