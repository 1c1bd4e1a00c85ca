/*
 * Fills a data directory with pages and evidence files, compresses them with plain gzip as a
 * yardstick, and then has a running service export a backup and verify it. While the two jobs run,
 * a loop beside them pings the service and keeps the slowest answer and the highest memory in an
 * object that the measurement reads at the end. The order matters: the stores are closed before
 * gzip reads their files, and gzip is done before the service starts, so that neither slows the
 * other.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream, globSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { createGzip } from 'node:zlib';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { WorkspaceManager } from '#engine/storage/generations/workspace-manager.ts';
import { run } from '#engine/storage/query.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import { type Benchmark, benchFolder } from './support/benchmark.ts';
import { memoryOf } from './support/memory-of.ts';
import { type BenchService, runService } from './support/running-service.ts';

const PAGES = 1_600_000;
/**
 * With 500,000 bytes each, the evidence comes to 1 GB; the rest of the volume is in the databases.
 */
const EVIDENCE_FILES = 2_000;
const EVIDENCE_BYTES = 500_000;
const passphrase = 'seven words that only the owner knows';

export default {
  name: 'Back up 2 GB while the service answers, and check it',
  aim: 'writing and checking within 1.5 times of gzip each, under 300 MB, every answer within 50 ms',
  async measure() {
    // What is declared with `using` is disposed in reverse order: the watching stops first, then
    // the service, and the folder that holds its data goes last.
    using folder = benchFolder();
    const dataDir = join(folder.path, 'data');
    await fill(dataDir);
    const gzip = await plainGzip(dataDir, join(folder.path, 'plain.gz'));
    await using service = await runService(dataDir);
    const outputPath = join(folder.path, 'all.drumel-backup');
    await using watched = watch(service);
    const backUp = await timeOf(service, 'backup.export', { outputPath, passphrase });
    const check = await timeOf(service, 'backup.verify', { archivePath: outputPath, passphrase });
    const { memory, slowest } = watched.most;
    // A backup counts only once it was read back, so making one holds a check.
    const writing = backUp - check;
    const seconds = (time: number) => `${(time / 1000).toFixed(1)} s`;
    return {
      figure: `${seconds(writing)} to write, ${seconds(check)} to check, ${Math.round(memory)} MB, ${Math.round(slowest)} ms`,
      comparison: `${seconds(gzip)} with gzip at level 1 over the same ${(bytesOf(dataDir) / 1e9).toFixed(1)} GB`,
      met: Math.max(writing, check) <= 1.5 * gzip && memory < 300 && slowest < 50,
    };
  },
} satisfies Benchmark;

async function timeOf(
  { client }: BenchService,
  method: 'backup.export' | 'backup.verify',
  input: object,
): Promise<number> {
  const start = performance.now();
  let { job } = await client.call(method, { ...input, async: true } as never);
  // A wait can return a job that is still under way, so it is repeated until the job is terminal,
  // and a job may last longer than one timeout.
  while (!job.terminal) ({ job } = await client.call('jobs.wait', { jobId: job.id, timeoutMs: 25_000 }));
  // Without this, a job that failed early would count as a fast one.
  if (job.state !== 'succeeded') throw new Error(job.error?.message);
  return performance.now() - start;
}

/** The most memory that the service takes, and the longest that it takes to answer. */
function watch({ client, process }: BenchService) {
  const most = { memory: 0, slowest: 0 };
  let isOver = false;
  // Nobody awaits the loop here, so it runs beside the jobs until the watcher is disposed.
  const looking = (async () => {
    for (let round = 0; !isOver; round += 1) {
      const start = performance.now();
      await client.ping();
      most.slowest = Math.max(most.slowest, performance.now() - start);
      // Memory is read in round 0 and every twentieth after it. As each round pauses for 10 ms,
      // that is at most about five times a second.
      if (round % 20 === 0) most.memory = Math.max(most.memory, memoryOf(process.pid!));
      await wait(10);
    }
  })();
  return {
    most,
    async [Symbol.asyncDispose]() {
      // The flag has to be set before the loop is awaited, or the loop would never end.
      isOver = true;
      await looking;
    },
  };
}

async function fill(dataDir: string): Promise<void> {
  const stores = await WorkspaceManager.open({ dataDir });
  const { workspace, gsc, layout } = stores;
  const { site_uid: siteUid } = upsertSite(workspace, {
    slug: 'northside',
    name: 'Northside',
    url: 'https://northside.example',
  });
  // SQLite makes up the rows itself, in one statement. The 100 random bytes become 200 hex digits
  // in each address, which keeps the addresses distinct and hard to compress.
  run(
    gsc.db,
    `INSERT INTO gsc_pages (page_url)
     WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < :pages)
     SELECT 'https://northside.example/emergency-plumber/suburb-' || n || '/?visit=' || hex(randomblob(100))
     FROM number`,
    { pages: PAGES },
  );
  const word = () => randomBytes(3).toString('hex');
  const paragraph = Array.from(
    { length: 5000 },
    () => `<p class="text">${word()} plumber ${word()}</p>\n`,
  ).join('');
  joinWrites(workspace.db, () => {
    for (let number = 0; number < EVIDENCE_FILES; number += 1) {
      // A paragraph block has 5000 lines of 42 characters, so three of them make 630,000, enough
      // to cut 500,000 from. The repeats lie 210,000 characters apart, beyond the 32 KB window of
      // gzip, so they do not help it. The word in front changes the hash, and with it the path.
      const content = `${word()}${paragraph.repeat(3)}`.slice(0, EVIDENCE_BYTES);
      const sha256 = createHash('sha256').update(content).digest('hex');
      const path = evidenceBlobPath(layout, sha256);
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, content);
      const { id } = startCollectionRun(workspace, { siteUid, runKind: 'daily_free' });
      finishCollectionRun(workspace, id, { status: 'ok', payloadBlobSha256: sha256 });
    }
  });
  stores.close();
}

/**
 * Both the gzip run and the size in the report use this list, so they speak of the same files. The
 * patterns end in `.db`, which leaves out companions of a database such as a `-wal` file.
 */
function filesOf(dataDir: string): string[] {
  const { root } = layoutFor(dataDir);
  return globSync(['*.db', 'generations/*/*.db', 'evidence_blobs/*/*'], { cwd: root }).map((file) =>
    join(root, file),
  );
}

function bytesOf(dataDir: string): number {
  return filesOf(dataDir).reduce((total, file) => total + statSync(file).size, 0);
}

async function plainGzip(dataDir: string, target: string): Promise<number> {
  const start = performance.now();
  await pipeline(
    async function* () {
      // The files are read one after another into a single gzip stream, so one file at a time is
      // open.
      for (const file of filesOf(dataDir)) yield* createReadStream(file, { highWaterMark: 262_144 });
    },
    createGzip({ level: 1 }),
    createWriteStream(target),
  );
  return performance.now() - start;
}
