import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';

/** The file operations of the managers that write definition files. */
export interface ServiceFs {
  exists(path: string): boolean;
  readText(path: string): string;
  /** Replaces what is there. The mode is for a file it creates. */
  write(path: string, data: string | Uint8Array, mode?: number): void;
  mkdirp(dir: string): void;
  /** A missing file is no error. */
  remove(path: string): void;
}

export const nodeServiceFs: ServiceFs = {
  exists: existsSync,
  readText: (path) => readFileSync(path, 'utf8'),
  write: (path, data, mode = 0o644) => writeFileSync(path, data, { mode }),
  mkdirp: (dir) => {
    mkdirSync(dir, { recursive: true });
  },
  remove: (path) => rmSync(path, { force: true }),
};
