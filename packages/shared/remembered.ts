/** Works out once for each key what is asked for many rows that share it, such as the address of a page. */
export function remembered<Key, Answer>(workOut: (key: Key) => Answer): (key: Key) => Answer {
  const known = new Map<Key, Answer>();
  return (key) => known.getOrInsertComputed(key, workOut);
}
