/** What one call's input may hold at most. */
export interface IpcInputLimits {
  /** Characters of all texts and field names together. */
  maxChars: number;
  /** The deepest level of a value; the input itself is level 0. */
  maxDepth: number;
  maxValues: number;
}

export type IpcInputResult = { ok: true; value: PlainObject } | { ok: false; message: string };

export type PlainObject = Record<string, unknown>;

export const IPC_INPUT_LIMITS: IpcInputLimits = { maxChars: 1_048_576, maxDepth: 32, maxValues: 50_000 };

/** Field names that could change the shape of every record. */
export const FORBIDDEN_KEYS: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype']);

/** Lets a call's input through when it is plain data of a bounded size, before any schema sees it. */
export function ipcInput(input: unknown, limits: IpcInputLimits = IPC_INPUT_LIMITS): IpcInputResult {
  if (input === undefined || input === null) return { ok: true, value: {} };
  if (!plainObject(input)) return { ok: false, message: 'Operation input must be an object.' };
  const message = firstProblem(input, limits);
  return message === null ? { ok: true, value: input } : { ok: false, message };
}

/** Whether the value is a bare record, not a list and not an instance of anything. */
export function plainObject(value: unknown): value is PlainObject {
  if (value === null || typeof value !== 'object') return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}

function firstProblem(input: PlainObject, { maxChars, maxDepth, maxValues }: IpcInputLimits): string | null {
  let values = 0;
  let chars = 0;
  const path = new Set<unknown>();

  const text = (value: string): string | null => {
    chars += value.length;
    return chars > maxChars ? 'Operation input is too large.' : null;
  };

  const inside = (container: object, check: () => string | null): string | null => {
    if (path.has(container)) return 'Operation input must not contain circular references.';
    path.add(container);
    const problem = check();
    path.delete(container);
    return problem;
  };

  const walk = (value: unknown, level: number): string | null => {
    values += 1;
    if (values > maxValues) return 'Operation input holds too many values.';
    if (level > maxDepth) return 'Operation input is nested too deeply.';
    if (value === undefined || value === null || typeof value === 'boolean') return null;
    if (typeof value === 'number') {
      return Number.isFinite(value) ? null : 'Numbers in operation input must be finite.';
    }
    if (typeof value === 'string') return text(value);
    if (Array.isArray(value)) {
      return inside(value, () => first(value, (item) => walk(item, level + 1)));
    }
    if (!plainObject(value)) {
      return 'Operation input may hold only text, numbers, booleans, lists, and plain objects.';
    }
    return inside(value, () => {
      const forbidden = Object.getOwnPropertyNames(value).find((name) => FORBIDDEN_KEYS.has(name));
      if (forbidden !== undefined) return `The field name "${forbidden}" is not allowed.`;
      return first(Object.keys(value), (name) => text(name) ?? walk(value[name], level + 1));
    });
  };

  return walk(input, 0);
}

/** The first problem among the items, or null. */
function first<Item>(items: Iterable<Item>, check: (item: Item) => string | null): string | null {
  for (const item of items) {
    const problem = check(item);
    if (problem !== null) return problem;
  }
  return null;
}
