import { checkAppStore } from '../app-store/check-app-store.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const appStoreHandlers = {
  'appStore.check': ({ siteUid, appStoreId }, { stores, http }) =>
    checkAppStore(http, requireSite(stores.workspace, { siteUid }), appStoreId),
} satisfies Partial<Handlers>;
