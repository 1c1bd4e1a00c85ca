import { createContext, useContext, useSyncExternalStore } from 'react';
import { Listeners } from '../bridge/listeners.ts';

export interface Notice {
  text: string;
  /** "data" for what is under way: it goes when something fails. "warn" for what may not have worked. */
  tone?: 'data' | 'warn';
  /** Takes it back, for as long as the notice stands. */
  undo?: () => void;
}

interface Shown {
  notice: Notice | null;
  failure: string | null;
}

/** What a screen says about the last things done in it. */
export class Notices {
  readonly #changes = new Listeners();
  #shown: Shown = { notice: null, failure: null };
  #about = '';

  readonly getShown = () => this.#shown;
  readonly subscribe = (listener: () => void) => this.#changes.add(listener);

  tell(text: string, more: Omit<Notice, 'text'> = {}): void {
    this.#change({ notice: { text, ...more } });
  }

  /** `useAct` does it for every act that fails. */
  fail(failure: string): void {
    const { notice } = this.#shown;
    this.#change({ failure, notice: notice?.tone === 'data' ? null : notice });
  }

  clear(which?: keyof Shown): void {
    this.#change(which ? { [which]: null } : { notice: null, failure: null });
  }

  /** Clears what was said of anything else. */
  turnTo(about: string): void {
    if (about !== this.#about) this.clear();
    this.#about = about;
  }

  #change(part: Partial<Shown>): void {
    this.#shown = { ...this.#shown, ...part };
    this.#changes.call();
  }
}

/** Provided by a `NoticeBoard`, or by a screen that keeps several. */
export const NoticesContext = createContext(new Notices());

/** The notices of the screen around. */
export function useNotices(): Notices {
  return useContext(NoticesContext);
}

export function useShownNotices(): Shown {
  const notices = useNotices();
  return useSyncExternalStore(notices.subscribe, notices.getShown);
}
