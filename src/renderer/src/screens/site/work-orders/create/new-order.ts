import type { BridgeInput } from '#bridge/bridge-types.ts';
import { DEFAULT_PLAYBOOKS } from '#shared/work-orders/default-playbooks.ts';
import { parseScopeGlobs } from '../scope-globs-field.tsx';
import type { WorkOrderDraft } from '../work-order-draft.ts';

type Input = BridgeInput<'workOrders.create'>;

/** A Work Order as it is being written */
export interface NewOrder {
  title: string;
  kind: Input['kind'];
  locality: string;
  playbookSlug: string;
  targets: string;
  /** The one address that another lens proposed. As long as it stands, no comma parts it. */
  proposedTarget: string | null;
  brief: string;
  paths: string;
  overridesFreeze: boolean;
  /** The page comparison that the order comes from */
  comparison: NonNullable<Input['investigation']> | null;
}

export const EMPTY_ORDER: NewOrder = {
  title: '',
  kind: 'page_refresh',
  locality: '',
  playbookSlug: DEFAULT_PLAYBOOKS.page_refresh,
  targets: '',
  proposedTarget: null,
  brief: '',
  paths: '',
  overridesFreeze: false,
  comparison: null,
};

export function orderFromDraft(draft: WorkOrderDraft): NewOrder {
  const { kind, title, targetUrl, rationale, playbookSlug, investigation } = draft;
  return {
    ...EMPTY_ORDER,
    kind,
    title,
    brief: rationale,
    targets: targetUrl,
    proposedTarget: targetUrl,
    playbookSlug: playbookSlug ?? DEFAULT_PLAYBOOKS[kind],
    comparison: investigation ?? null,
  };
}

/** What is sent for it; null while it has no title or no address. */
export function newOrderInput(siteUid: string, order: NewOrder): Input | null {
  const text = (key: 'title' | 'locality' | 'playbookSlug' | 'brief') => order[key].trim();
  const isProposed = order.targets === order.proposedTarget;
  // Addresses are written like the globs: a line each, or between commas.
  const targetUrls = isProposed ? [order.targets.trim()].filter(Boolean) : parseScopeGlobs(order.targets);
  const scope = parseScopeGlobs(order.paths);
  if (!text('title') || targetUrls.length === 0) return null;
  return {
    siteUid,
    kind: order.kind,
    title: text('title'),
    targetUrls,
    forceOverrideFreeze: order.overridesFreeze,
    status: 'ready',
    ...(text('locality') && { locality: text('locality') }),
    ...(text('playbookSlug') && { playbookSlug: text('playbookSlug') }),
    ...(text('brief') && { briefMd: text('brief') }),
    ...(scope.length > 0 && { scope }),
    ...(order.comparison && { investigation: order.comparison }),
  };
}
