import { randomUUID } from 'node:crypto';
import type { PreviewEntry } from '#bridge/calls/preview-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { ShellSettings } from '#shell/settings.ts';
import { openWindow } from '#shell/window/open-window.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import { isAllowedPreviewRequest, parsePreviewTargetUrl } from './preview-target.ts';

interface OpenPreview {
  entry: PreviewEntry;
  window: ShellWindow;
}

/**
 * The windows that show a site as a server on this computer serves it. Each has a browser of its own that reaches
 * that server and nothing else, has no way to the application, and forgets everything when it closes.
 */
export class PreviewWindowManager {
  readonly #settings: ShellSettings;
  readonly #onOpen: (window: ShellWindow) => void;
  /** In the order in which they were opened */
  readonly #previews = new Map<string, OpenPreview>();

  constructor(settings: ShellSettings, onOpen: (window: ShellWindow) => void) {
    this.#settings = settings;
    this.#onOpen = onOpen;
  }

  async open({ url: rawUrl, label }: { url: string; label?: string }): Promise<PreviewEntry> {
    const { origin, port, url } = parsePreviewTargetUrl(rawUrl);
    const previewId = randomUUID().slice(0, 12);
    const entry: PreviewEntry = {
      previewId,
      url,
      label: label?.trim() || `Isolated Preview (${origin})`,
      port,
      partition: `preview-${previewId}`,
      openedAt: new Date().toISOString(),
    };
    const window = await openWindow(this.#settings, {
      title: `${PRODUCT_NAME} Preview — ${entry.label}`,
      background: 'white',
      size: { width: 1280, height: 840 },
      minSize: { width: 640, height: 480 },
      address: url,
      source: {
        allows: (address) =>
          isAllowedPreviewRequest(address, port) ||
          address.startsWith('data:image/') ||
          address.startsWith(`blob:${origin}/`),
      },
      passing: true,
    });
    this.#previews.set(previewId, { entry, window });
    window.once('closed', () => this.#previews.delete(previewId));
    this.#onOpen(window);
    return entry;
  }

  list(): PreviewEntry[] {
    return [...this.#previews.values()].map(({ entry }) => entry);
  }

  /** Answers whether there was such a preview. */
  async close(previewId: string): Promise<boolean> {
    const preview = this.#previews.get(previewId);
    await preview?.window.close();
    return preview !== undefined;
  }
}
