import { accessSync, constants, existsSync } from 'node:fs';
import { dataDirOverride } from '#engine/storage/data-dir.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { type Finding, finding } from './finding.ts';

export function checkDataDir(dataDir: string): Finding {
  const about = 'Data directory';
  const { ignored, raw } = dataDirOverride();
  const override = ignored ? `DRUMEL_DATA_DIR is set to ${raw}, which an installed build ignores.` : null;
  if (!existsSync(dataDir)) return finding('note', about, `${dataDir} does not exist yet.`, override);
  try {
    accessSync(dataDir, constants.R_OK | constants.W_OK | constants.X_OK);
    return finding('ok', about, dataDir, override);
  } catch (error) {
    const { message, next } = toPlainAppError(error);
    return finding('problem', about, `${dataDir}: ${message}`, next, override);
  }
}
