import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { invoke } from '../../bridge/invoke.ts';
import {
  cacheTheme,
  onSystemTheme,
  readCachedTheme,
  resolveEffectiveTheme,
  type ThemeMode,
} from './theme.ts';

/** Draws the window in its owner's theme. `saved` is the service's setting; each new value of it wins. */
export function useTheme(saved: ThemeMode | undefined) {
  const [mode, setMode] = useState<ThemeMode>(() => readCachedTheme() ?? 'dark');

  useEffect(() => {
    if (!saved) return;
    setMode(saved);
    cacheTheme(saved);
  }, [saved]);

  useLayoutEffect(() => {
    const apply = () => {
      document.documentElement.dataset.theme = resolveEffectiveTheme(mode);
    };
    apply();
    return mode === 'system' ? onSystemTheme(apply) : undefined;
  }, [mode]);

  const change = useCallback((next: ThemeMode) => {
    setMode(next);
    cacheTheme(next);
    // It holds in this window even where it can't be saved.
    invoke('settings.setTheme', { theme: next }).catch(() => {});
  }, []);

  return { mode, change };
}
