import { closeSync, fsyncSync, openSync } from 'node:fs';
import { quietly } from './quietly.ts';

/** Has the names in a folder outlast a power cut. Windows sees to that by itself, and opens no folder. */
export function syncFolder(folder: string): void {
  quietly(() => {
    const descriptor = openSync(folder, 'r');
    try {
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
  });
}
