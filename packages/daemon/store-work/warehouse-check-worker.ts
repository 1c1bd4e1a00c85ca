import { constants, setPriority } from 'node:os';
import { integrityProblems } from '#engine/storage/generations/check-generation.ts';
import { APPLICATION_IDS, DEFAULT_CACHE_KIB, openDatabase } from '#engine/storage/sqlite-file.ts';

// Whoever uses the service or the computer comes first.
setPriority(constants.priority.PRIORITY_LOW);
using db = openDatabase(process.argv[2]!, {
  applicationId: APPLICATION_IDS.gsc,
  create: false,
  readOnly: true,
  cacheKib: DEFAULT_CACHE_KIB.gsc,
});
process.send!(integrityProblems(db));
