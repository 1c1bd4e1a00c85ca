/*
 * Passes preview requests to the host's preview manager; without one, opening fails with an error,
 * while closing answers false and listing gives an empty list.
 */
import { AppError } from '#shared/errors/app-error.ts';
import type { AppHandlerHost, AppHandlers } from './app-handlers.ts';

export function previewHandlers({ previews }: AppHandlerHost) {
  return {
    'preview.open': async (page) => {
      if (previews) return previews.open(page);
      throw new AppError('provider_unavailable', 'Preview window manager is unavailable in headless mode.');
    },
    'preview.close': async ({ previewId }) => ({ closed: (await previews?.close(previewId)) ?? false }),
    'preview.list': async () => ({ previews: previews?.list() ?? [] }),
  } satisfies Partial<AppHandlers>;
}
