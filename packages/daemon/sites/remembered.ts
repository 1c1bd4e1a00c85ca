/** Works out once for each text what is asked for many rows that share it, such as the address of a page. */
export function remembered<Answer>(workOut: (text: string) => Answer): (text: string) => Answer {
  const known = new Map<string, Answer>();
  return (text) => known.getOrInsertComputed(text, workOut);
}
