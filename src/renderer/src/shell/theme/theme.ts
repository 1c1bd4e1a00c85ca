import type { BridgeInput } from '#bridge/bridge-types.ts';
import { PRODUCT_SLUG } from '#shared/brand.ts';

export type ThemeMode = BridgeInput<'settings.setTheme'>['theme'];

/** The window opens in its owner's theme even while the service, which keeps the setting, is away. */
const THEME_CACHE_KEY = `${PRODUCT_SLUG}.theme`;

const PREFERS_LIGHT = '(prefers-color-scheme: light)';

export function readCachedTheme(): ThemeMode | null {
  try {
    const mode = localStorage.getItem(THEME_CACHE_KEY);
    return mode === 'dark' || mode === 'light' || mode === 'system' ? mode : null;
  } catch {
    return null;
  }
}

export function cacheTheme(mode: ThemeMode): void {
  try {
    localStorage.setItem(THEME_CACHE_KEY, mode);
  } catch {
    // The next window starts dark, and is told by the service.
  }
}

/** The palette to show. */
export function resolveEffectiveTheme(mode: ThemeMode): 'dark' | 'light' {
  if (mode !== 'system') return mode;
  return matchMedia(PREFERS_LIGHT).matches ? 'light' : 'dark';
}

/** Tells when the system changes between light and dark. Answers how to stop. */
export function onSystemTheme(listener: () => void): () => void {
  const query = matchMedia(PREFERS_LIGHT);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
