/** A job of an export, with the digests by which it is known: that of what it says today, then others. */
interface Sought {
  digests: readonly string[];
}

/**
 * Finds as many of some jobs as possible among those stored, and answers under which digest each is. `countOf` tells how
 * many are stored under one, and `alike` has the digests of those that are known by another too. Each stands for one job
 * only: where two could be it, the one that is found elsewhere gives way (a matching by augmenting paths).
 */
export function findStored<Job extends Sought>(
  jobs: readonly Job[],
  alike: ReadonlyMap<string, Iterable<string>>,
  countOf: (digest: string) => number,
): Map<Job, string> {
  const found = new Map<string, Job[]>();
  const take = (job: Job, digest: string) => {
    const under = found.getOrInsertComputed(digest, () => []);
    const isFree = under.length < countOf(digest);
    if (isFree) under.push(job);
    return isFree;
  };
  const tried = new Set<string>();
  const isUntried = (digest: string) => !tried.has(digest);
  const find = (job: Job): boolean => {
    const digests = job.digests
      .filter(isUntried)
      .flatMap((digest) => [digest, ...(alike.get(digest) ?? [])])
      .filter(isUntried);
    for (const digest of digests) tried.add(digest);
    if (digests.some((digest) => take(job, digest))) return true;
    return digests.some((digest) => {
      const under = found.get(digest)!;
      const at = under.findIndex(find);
      if (at >= 0) under[at] = job;
      return at >= 0;
    });
  };
  // What a job says today tells best which one it is.
  const others = jobs.filter((job) => !take(job, job.digests[0]!));
  for (const job of others) {
    // What gave no way for one job gives none for the next, until something has moved.
    if (find(job)) tried.clear();
  }
  return new Map([...found].flatMap(([digest, under]) => under.map((job) => [job, digest] as const)));
}
