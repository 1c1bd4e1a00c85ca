import { isAppTarget } from '#bridge/app-target.ts';
import { appLinkArguments, appLinkTarget, parseAppLink } from '#shared/app-links/app-link.ts';
import { targetToHash } from '#shared/app-links/target-to-hash.ts';
import { DEEP_LINK_SCHEME } from '#shared/brand.ts';

/**
 * Keeps the place that the latest link asked for, until the window has loaded and the service is connected. Links come
 * from anybody, so only a place inside the application ever comes of one, and no log line repeats its text.
 */
export class AppLinkRouter {
  readonly #log: (line: string) => void;
  readonly #onReady: () => void;
  #pending: string | null = null;
  #windowReady = false;
  #daemonReady = false;

  /** `onReady` hears when there is a place to take. It may hear of one place several times. */
  constructor(onReady: () => void, log: (line: string) => void = console.warn) {
    this.#onReady = onReady;
    this.#log = log;
  }

  /** Takes the link among a launch's arguments. One opens only on its own. */
  accept(argv: readonly string[]): boolean {
    const [link, ...others] = appLinkArguments(argv);
    if (link === undefined) return false;
    if (others.length === 0) return this.acceptLink(link);
    this.#log(
      `[drumel] Ignored ${others.length + 1} ${DEEP_LINK_SCHEME}:// links given at once; a link opens only on its own.`,
    );
    return false;
  }

  acceptLink(raw: string): boolean {
    const link = parseAppLink(raw);
    const place = link && targetToHash(appLinkTarget(link));
    // Encoded once more, a long key may no longer fit what the window takes.
    if (place === null || !isAppTarget(place)) {
      const length = Math.min(raw.length, 9999);
      this.#log(
        `[drumel] Ignored a ${DEEP_LINK_SCHEME}:// link that is not one the app opens (${length} characters).`,
      );
      return false;
    }
    this.#pending = place;
    this.#notify();
    return true;
  }

  setWindowReady(ready: boolean): void {
    this.#windowReady = ready;
    this.#notify();
  }

  setDaemonReady(ready: boolean): void {
    this.#daemonReady = ready;
    this.#notify();
  }

  /** Hands the place over, once. */
  take(): string | null {
    if (!this.#ready) return null;
    const place = this.#pending;
    this.#pending = null;
    return place;
  }

  get #ready(): boolean {
    return this.#windowReady && this.#daemonReady;
  }

  #notify(): void {
    if (this.#ready && this.#pending !== null) this.#onReady();
  }
}
