import { createContext, Script } from 'node:vm';

/** An honest pattern gets through tens of thousands of queries in this time. */
const LIMIT_MS = 50;
const FEWEST_IN_TIME = 1_000;
/** After falling short so often, the pattern isn't tried any more. */
const MOST_OVERRUNS = 20;

const script = new Script('work()');

/**
 * Tells searches for the brand from others by the owner's pattern. Some patterns take for ever on some texts,
 * so its time is limited.
 */
export class BrandMatcher {
  readonly #pattern: RegExp;
  #overruns = 0;

  /** Throws a SyntaxError when the pattern isn't a regular expression. */
  constructor(pattern: string, flags: string) {
    // Many type it between slashes, as in code: "/acme|akme/i".
    const source = pattern.replace(/^\/(.+)\/[a-z]*$/s, '$1');
    // With these two a pattern goes on from where it last matched.
    this.#pattern = new RegExp(source, flags.replace(/[gy]/g, ''));
  }

  /** For each query whether it is for the brand; null where that took too long to tell. */
  match(queries: string[]): (boolean | null)[] {
    const found: (boolean | null)[] = [];
    const context = createContext({
      work: () => {
        while (found.length < queries.length) found.push(this.#pattern.test(queries[found.length]!));
      },
    });
    while (found.length < queries.length && this.#overruns < MOST_OVERRUNS) {
      const before = found.length;
      if (endsInTime(context)) break;
      if (found.length === before) found.push(null);
      if (found.length - before < FEWEST_IN_TIME) this.#overruns++;
    }
    return queries.map((_query, index) => found[index] ?? null);
  }
}

function endsInTime(context: object): boolean {
  try {
    script.runInContext(context, { timeout: LIMIT_MS });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT') return false;
    throw error;
  }
}
