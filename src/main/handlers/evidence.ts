import type { AppHandlers, Daemon } from './app-handlers.ts';

export function evidenceHandlers(daemon: Daemon) {
  return {
    'evidence.read': async ({ sha256, offset, limit }) => {
      const chunk = await daemon.call('evidence.read', { sha256, offset, maxBytes: limit });
      return {
        sha256: chunk.sha256,
        content: chunk.untrustedText,
        totalBytes: chunk.totalBytes,
        hasMore: chunk.nextOffset !== null,
      };
    },
  } satisfies Partial<AppHandlers>;
}
