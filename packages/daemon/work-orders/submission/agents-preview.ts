import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { presentAddresses } from '../../sites/own-hosts.ts';
import { requireOrder } from '../require-order.ts';

/** Whoever is asked for a page learns its whole address, into which an agent can write what it likes. */
export function assertPreviewOnSite(
  workspace: WorkspaceStore,
  { id, canaryUrl, skipCanary }: DaemonInput<'workOrders.submit'>,
): void {
  if (skipCanary || !canaryUrl?.trim()) return;
  const { site } = requireOrder(workspace, id);
  if (presentAddresses(workspace, site)(URL.parse(canaryUrl)?.href)) return;
  throw new AppError(
    'invalid_input',
    `For an agent, a preview is looked at only on ${site.domain} or below it.`,
    { field: 'canaryUrl' },
    'Submit again without canaryUrl, and name the preview in the summary.',
  );
}
