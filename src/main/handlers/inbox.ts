import { PRODUCT_NAME } from '#shared/brand.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

const TRIAGE_NOTE = `Derived from live ${PRODUCT_NAME} workspace views`;

export function inboxHandlers(daemon: Daemon) {
  return {
    'triage.list': async ({ severity, kind }) => {
      const { items, counts } = await daemon.call('triage.list', {});
      const isWanted = (item: (typeof items)[number]) =>
        (severity === 'all' || item.severity === severity) && (!kind || kind === 'all' || item.kind === kind);
      return {
        items: items.filter(isWanted).map((item) => ({
          ...item,
          provenance: { source: 'v_triage_inbox', observedAt: item.due_date, note: TRIAGE_NOTE },
        })),
        counts,
      };
    },
  } satisfies Partial<AppHandlers>;
}
