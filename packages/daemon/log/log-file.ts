import { appendFileSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { inspect } from 'node:util';
import { scrubLogText } from '#engine/daemon/scrub-log-text.ts';
import { createPrivateFile } from '#engine/storage/private-file.ts';
import { createPrivateFolder } from '#engine/storage/private-folder.ts';
import type { ServiceLog } from './service-log.ts';

const LINE_FEED = 0x0a;

/** Writes the service's log into a file of bounded size that only its owner may read. */
export class LogFile implements ServiceLog {
  readonly path: string;
  readonly #mostBytes: number;
  #hasFolder = false;

  constructor(path: string, mostBytes = 4 * 1024 * 1024) {
    this.path = path;
    this.#mostBytes = mostBytes;
  }

  info(message: string): void {
    this.#write(`info     ${message}`);
  }

  warn(message: string): void {
    this.#write(`warning  ${message}`);
  }

  error(message: string, error?: unknown): void {
    this.#write(`error    ${message}${error === undefined ? '' : `\n${inspect(error)}`}`);
  }

  /** Written at once, since the next thing to happen may be the end of the process. */
  #write(entry: string): void {
    // Only a new entry begins at the margin, whatever an error's text holds.
    const text = `${new Date().toISOString()} ${scrubLogText(entry).replaceAll('\n', '\n  ')}\n`;
    try {
      // Only once: a data directory that was deleted must not come back for its log's sake.
      if (!this.#hasFolder) createPrivateFolder(dirname(this.path));
      this.#hasFolder = true;
      createPrivateFile(this.path);
      appendFileSync(this.path, text, { mode: 0o600 });
      if (statSync(this.path).size > this.#mostBytes) this.#keepNewest();
    } catch {
      // Not even a full disk may end the service for its log's sake. Of the console a person reads the last lines,
      // which a stack trace would fill.
      console.error(text.split('\n', 1)[0]);
    }
  }

  #keepNewest(): void {
    const log = readFileSync(this.path);
    const start = log.indexOf(LINE_FEED, log.length - this.#mostBytes / 4) + 1;
    const unfinished = `${this.path}.partial`;
    writeFileSync(unfinished, log.subarray(start), { mode: 0o600 });
    renameSync(unfinished, this.path);
  }
}
