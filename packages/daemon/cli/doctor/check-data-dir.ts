import { accessSync, constants, existsSync, readdirSync } from 'node:fs';
import { dataDirOverride } from '#engine/storage/data-dir.ts';
import { type Finding, found } from './finding.ts';

export function checkDataDir(dataDir: string): Finding {
  const { ignored, raw } = dataDirOverride();
  const override = ignored ? `DRUMEL_DATA_DIR is set to ${raw}, which an installed build ignores.` : null;
  if (!existsSync(dataDir)) return found('note', `${dataDir} does not exist yet.`, override);
  readdirSync(dataDir);
  accessSync(dataDir, constants.W_OK);
  return found('ok', dataDir, override);
}
