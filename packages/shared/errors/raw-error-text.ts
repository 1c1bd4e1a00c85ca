import { cutText } from '../cut-text.ts';
import type { ErrorDetails } from './app-error.ts';

/** Text that must never reach a caller: codes and stack lines that only a developer can read. */
export const RAW_ERROR_PATTERNS: readonly { name: string; pattern: RegExp }[] = [
  { name: 'SQLite code', pattern: /SQLITE/ },
  { name: 'constraint failure', pattern: /constraint failed/i },
  { name: 'ENOENT', pattern: /\bENOENT\b/ },
  { name: 'EACCES', pattern: /\bEACCES\b/ },
  {
    name: 'stack line',
    pattern:
      /^[ \t]*at[ \t]+(?:async[ \t]+)?(?:[^\s()]+[ \t]+)?\(?(?:file:\/\/|node:|\/|[A-Za-z]:\\)[^\n)]*:\d+:\d+\)?/m,
  },
];

export interface RawErrorText {
  /** Where the string stands, for example $.problems[3]. */
  path: string;
  pattern: string;
  text: string;
}

/** How many values may still be looked at. Several walks may share one. */
export interface WalkBudget {
  left: number;
}

const MAX_DEPTH = 24;
const MAX_TEXT = 200;

export function hasRawErrorText(text: string): boolean {
  return rawPattern(text) !== undefined;
}

/** Every string inside the value that holds raw error text, as far as depth and budget reach. */
export function findRawErrorText(
  value: unknown,
  path = '$',
  budget: WalkBudget = { left: 20_000 },
): RawErrorText[] {
  const found: RawErrorText[] = [];
  walk(value, path, 0, budget, found);
  return found;
}

/** The details without the entries that hold raw error text at any depth. */
export function cleanDetails(details: ErrorDetails): ErrorDetails {
  return Object.fromEntries(
    Object.entries(details).filter(([, value]) => findRawErrorText(value).length === 0),
  );
}

function walk(value: unknown, path: string, depth: number, budget: WalkBudget, found: RawErrorText[]): void {
  if (budget.left <= 0) return;
  budget.left -= 1;
  if (depth > MAX_DEPTH) return;
  if (typeof value === 'string') {
    const pattern = rawPattern(value);
    if (pattern !== undefined) found.push({ path, pattern, text: cutText(value, MAX_TEXT) });
  } else if (Array.isArray(value)) {
    value.forEach((item, index) => {
      walk(item, `${path}[${index}]`, depth + 1, budget, found);
    });
  } else if (value !== null && typeof value === 'object') {
    for (const [key, item] of Object.entries(value)) walk(item, `${path}.${key}`, depth + 1, budget, found);
  }
}

function rawPattern(text: string): string | undefined {
  return RAW_ERROR_PATTERNS.find(({ pattern }) => pattern.test(text))?.name;
}
