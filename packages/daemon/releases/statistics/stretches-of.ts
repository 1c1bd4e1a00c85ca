/** Some days in a row, in pieces of so many. The last one can be shorter. */
export function stretchesOf<Day>(days: readonly Day[], length: number): Day[][] {
  return Array.from({ length: Math.ceil(days.length / length) }, (_, at) =>
    days.slice(at * length, (at + 1) * length),
  );
}
