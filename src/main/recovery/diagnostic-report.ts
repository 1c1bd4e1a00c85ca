import { release } from 'node:os';
import type { BridgeAnswer } from '#bridge/bridge-types.ts';
import type { StoreHealth } from '#bridge/records/recovery-status.ts';
import { readLogTail } from '#engine/daemon/log-tail.ts';
import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';

const LOG_LINES = 40;

/** Everything that somebody who helps wants to know, without secrets and without the user's name. */
export async function diagnosticReport(
  status: BridgeAnswer<'recovery.status'>,
  appVersion: string,
): Promise<string> {
  const { daemonConnected, daemonMessage, problem, stores, resets, backups } = status;
  const daemon = daemonConnected ? 'connected' : `not running${daemonMessage ? ` (${daemonMessage})` : ''}`;
  const log = await readLogTail(status.logPath, LOG_LINES);
  const lines = [
    `${PRODUCT_NAME} ${appVersion} diagnostics`,
    `Platform: ${process.platform} ${release()} · Node.js ${process.versions.node}`,
    `Data directory: ${status.dataDir}`,
    `Daemon: ${daemon}`,
    `Problem: ${problem ? `${problem.title}. ${problem.summary}` : 'none found by the read-only check'}`,
    'Stores:',
    ...stores.map(storeLine),
    `Store resets: ${resets.map(({ store, at }) => `${store} at ${at ?? '?'}`).join(', ') || 'none'}`,
    `Backups found: ${
      backups
        .map(
          ({ path, bytes, modifiedAt, verified }) =>
            `${path} (${bytes} bytes, ${modifiedAt}${verified ? ', checked' : ''})`,
        )
        .join('; ') || 'none'
    }`,
    `Daemon log (last ${LOG_LINES} lines):`,
    ...(log?.map((line) => `  ${scrubLogText(line)}`) ?? ['    (no log yet)']),
  ];
  return lines.map((line) => withoutUserPaths(line)).join('\n');
}

function storeLine({
  file,
  present,
  bytes,
  schemaVersion,
  supportedVersion,
  modifiedAt,
  integrity,
  problems,
}: StoreHealth): string {
  const found = present
    ? `${bytes ?? '?'} bytes, schema ${schemaVersion ?? '?'} (reads up to ${supportedVersion}), modified ${modifiedAt ?? '?'}, ${integrity}`
    : 'not present';
  return `  ${file}: ${found}${problems.length > 0 ? ` (${problems.slice(0, 2).join('; ')})` : ''}`;
}
