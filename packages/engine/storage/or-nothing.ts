/** A list, or an empty one when it can't be read: that must not keep the rest from being told. */
export function orNothing<Item>(read: () => Item[]): Item[] {
  try {
    return read();
  } catch {
    return [];
  }
}
