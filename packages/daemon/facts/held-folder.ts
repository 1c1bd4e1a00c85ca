import { closeSync, constants, openSync, readlinkSync, realpathSync } from 'node:fs';

/**
 * A folder that stays the same one, whatever an agent puts in its place meanwhile. Only Linux has a way to the files of a
 * folder that is open. Elsewhere it is what its path leads to.
 */
export class HeldFolder implements Disposable {
  /** Where it lies, without any links. */
  readonly path: string;
  /** What the paths of files in it begin with, for as long as it is held. */
  readonly way: string;
  readonly #opened: number | null = null;

  constructor(path: string) {
    if (process.platform === 'linux') {
      this.#opened = openSync(path, constants.O_RDONLY | constants.O_DIRECTORY);
      this.way = `/proc/self/fd/${this.#opened}`;
      this.path = readlinkSync(this.way);
    } else {
      this.path = realpathSync(path);
      this.way = this.path;
    }
  }

  [Symbol.dispose](): void {
    if (this.#opened !== null) closeSync(this.#opened);
  }
}
