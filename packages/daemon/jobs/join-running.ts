const running = new WeakMap<object, Map<string, Promise<unknown>>>();

/**
 * Does work once for all who ask for the same of a workspace while it is being done: whoever stopped waiting for a long
 * answer can ask again.
 */
export function joinRunning<Result>(
  workspace: object,
  request: object,
  work: () => Promise<Result>,
): Promise<Result> {
  const own = running.getOrInsertComputed(workspace, () => new Map());
  const key = JSON.stringify(request);
  return own.getOrInsertComputed(key, () => work().finally(() => own.delete(key))) as Promise<Result>;
}
