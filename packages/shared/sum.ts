export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}

/** What the items come to, by the amount that each of them has. */
export function sumOf<Item>(items: readonly Item[], amountOf: (item: Item) => number): number {
  return items.reduce((total, item) => total + amountOf(item), 0);
}
