import { globSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';

export default {
  name: 'Open a workspace without collected data',
  aim: 'under 50 ms',
  async measure() {
    using folder = benchFolder();
    const dataDir = folder.path;
    (await WorkspaceManager.open({ dataDir })).close();
    const files = globSync('{control,dfs,gsc,generations/*/workspace}.db', { cwd: dataDir });
    const { ours, plain } = await compare(
      async () => {
        const start = performance.now();
        const workspace = await WorkspaceManager.open({ dataDir });
        const time = performance.now() - start;
        workspace.close();
        return time;
      },
      () => timed(() => openPlainly(files.map((file) => join(dataDir, file)))),
    );
    return {
      figure: milliseconds(ours),
      comparison: `${milliseconds(plain)} to open and check the same ${files.length} files with plain SQLite`,
      met: ours < 50,
    };
  },
} satisfies Benchmark;

function openPlainly(files: string[]): void {
  for (const file of files) {
    const db = new DatabaseSync(file);
    db.prepare('PRAGMA quick_check').all();
    db.close();
  }
}
