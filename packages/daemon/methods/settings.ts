import type { Handlers } from '../server/handler.ts';
import { saveSetting } from '../settings/workspace-settings.ts';
import { appSettings, saveSpendCaps } from './app-settings.ts';

export const settingsHandlers = {
  'settings.get': (_input, service) => appSettings(service),
  'settings.updateSpendCaps': (caps, service) => {
    saveSpendCaps(service, caps);
    return appSettings(service);
  },
  'settings.setTheme': async ({ theme }, service) => {
    saveSetting(service.stores.control, 'appearance.theme', theme);
    return { theme, settings: await appSettings(service) };
  },
} satisfies Partial<Handlers>;
