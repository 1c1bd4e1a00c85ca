import type { BridgeRequest } from '#bridge/bridge-types.ts';
import { invoke } from '../bridge/invoke.ts';

/** Opens an exported report with the computer's own programs. Throws why it could not, as far as that is known. */
export async function openExport(file: BridgeRequest<'reports.openExport'>): Promise<void> {
  const { opened, message } = await invoke('reports.openExport', file);
  if (!opened) throw new Error(message ?? '');
}
