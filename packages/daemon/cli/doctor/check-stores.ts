import { accessSync, constants } from 'node:fs';
import { join } from 'node:path';
import { ofWorkspace } from '#engine/backup/restore-backup.ts';
import { inspectStores } from '#engine/daemon/inspect-stores.ts';
import { problemFromInspection, type StorageChoice } from '#engine/daemon/storage-problem.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import { CLI_NAME } from '#shared/brand.ts';
import { sumOf } from '#shared/sum.ts';
import { commands } from '../commands.ts';
import { isThere } from './check-data-dir.ts';
import { type Diagnosis, found } from './diagnosis.ts';

const NONE_YET = found('note', 'There is no workspace yet. The first start makes one.');

export function checkStores(dataDir: string): Diagnosis {
  if (!isThere(dataDir)) return NONE_YET;
  const inspection = inspectStores(dataDir);
  if (inspection.isPutBack) return found('note', 'Databases were deleted. The next start puts them back.');
  const problem = problemFromInspection(inspection);
  if (problem) {
    const { title, summary, choices } = problem;
    // Most summaries begin with the title's own words.
    const text = summary.startsWith(title) ? summary : `${title}. ${summary}`;
    return found('problem', text, ...choices.map((each) => choice(each, dataDir)));
  }
  for (const { file, present, isOutOfReach } of inspection.stores) {
    // Throws for one that this user may not use, such as one that was made with "sudo".
    if (present || isOutOfReach) accessSync(join(dataDir, file), constants.R_OK | constants.W_OK);
    if (isOutOfReach) {
      const next = 'Make sure that it is a file, that nothing else uses it and that its drive works.';
      return found('problem', `${file} could not be opened, so it was not checked.`, next);
    }
  }
  if (!inspection.established) return NONE_YET;
  const megabytes = sumOf(inspection.stores, ({ bytes }) => bytes ?? 0) / 1e6;
  return found('ok', `All ${inspection.stores.length} are sound (${megabytes.toFixed(1)} MB).`);
}

/** Names the command that does it, where this version has it. */
function choice({ label, command }: StorageChoice, dataDir: string): string {
  const known = commands.some(({ name }) => command?.startsWith(`${CLI_NAME} ${name}`));
  if (!known) return label;
  const where = dataDir === defaultDataDir() ? '' : ofWorkspace(dataDir);
  const steps = command!.split('  then  ').map((step) => `\`${step}${where}\``);
  return `${label} (${steps.join(', then ')})`;
}
