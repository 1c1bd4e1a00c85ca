import { syncBuiltinESMExports } from 'node:module';
import threads, { getEnvironmentData, setEnvironmentData, Worker } from 'node:worker_threads';

const SystemDate = Date;
const NAME = 'set time';

// Each thread of such a process loads this file before its own, and finds the same time here.
const ofProcess = getEnvironmentData(NAME) as Float64Array | undefined;
if (ofProcess) goBy(ofProcess);

/** Has every `new Date()` of the process tell the time that the answer holds, in its threads too. */
export function setTime(start: string | Date): Float64Array {
  const time = new Float64Array(new SharedArrayBuffer(Float64Array.BYTES_PER_ELEMENT));
  time[0] = new SystemDate(start).getTime();
  goBy(time);
  setEnvironmentData(NAME, time);
  threads.Worker = WorkerOnSetTime;
  syncBuiltinESMExports();
  return time;
}

class WorkerOnSetTime extends Worker {
  constructor(...[script, options]: ConstructorParameters<typeof Worker>) {
    super(script, { ...options, execArgv: ['--import', import.meta.url] });
  }
}

/** The system's own dates, but for the present. */
function goBy(time: Float64Array): void {
  const now = () => time[0]!;
  globalThis.Date = class extends SystemDate {
    constructor(...given: []) {
      super(...(given.length > 0 ? given : ([now()] as unknown as [])));
    }

    static override now = now;

    static override [Symbol.hasInstance](value: unknown): boolean {
      return value instanceof SystemDate;
    }
  } as DateConstructor;
}
