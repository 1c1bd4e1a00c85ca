import { constants, setPriority } from 'node:os';
import { integrityProblems } from '#engine/storage/generations/check-generation.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB, openDatabase } from '#engine/storage/sqlite-file.ts';

// Whoever uses the service or the computer comes first.
setPriority(constants.priority.PRIORITY_LOW);
// Nothing is written, but a connection that can't write knows no CHECK constraints, and so never misses one.
using db = openDatabase(process.argv[2]!, {
  applicationId: APPLICATION_IDS.gsc,
  create: false,
  cacheKib: DEFAULT_CACHE_KIB.gsc,
});
process.send!(integrityProblems(db));
