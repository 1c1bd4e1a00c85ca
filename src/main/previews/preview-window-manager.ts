import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import type { PreviewEntry } from '#bridge/calls/preview-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { ShellSettings } from '#shell/settings.ts';
import { openWindow } from '#shell/window/open-window.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import { isAllowedPreviewRequest, parsePreviewTargetUrl } from './preview-target.ts';
import { stopOwnedChild } from './stop-owned-child.ts';

interface OpenPreview {
  entry: PreviewEntry;
  window: ShellWindow;
  ownedChild: ChildProcess | undefined;
}

interface PreviewOptions {
  /** Serves the page. Once the preview is open, it ends with it. */
  ownedChild?: ChildProcess;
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

  async open(
    { url: rawUrl, label }: { url: string; label?: string },
    { ownedChild }: PreviewOptions = {},
  ): Promise<PreviewEntry> {
    const { origin, port, url } = parsePreviewTargetUrl(rawUrl);
    const previewId = randomUUID().slice(0, 12);
    const entry: PreviewEntry = {
      previewId,
      url,
      label: label?.trim() || `Isolated Preview (${origin})`,
      port,
      partition: previewPartitionName(previewId),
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
      inMemory: true,
    });
    this.#previews.set(previewId, { entry, window, ownedChild });
    window.once('closed', () => this.cleanupEntry(previewId));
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

  /** For the application's end: all that must happen has happened when it returns. */
  disposeAll(): void {
    for (const [previewId, { window }] of this.#previews) {
      void window.close();
      this.cleanupEntry(previewId);
    }
  }

  /** What the page stored goes with its window. */
  cleanupEntry(previewId: string): void {
    const preview = this.#previews.get(previewId);
    this.#previews.delete(previewId);
    stopOwnedChild(preview?.ownedChild);
  }
}

export function previewPartitionName(previewId: string): string {
  return `preview-${previewId.replaceAll(/[^\w-]/g, '').slice(0, 48) || 'ephemeral'}`;
}
