/** Those that are being sent right now: nobody needs to look after them yet. */
const underWay = new Set<string>();

export async function whileUnderWay<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
  underWay.add(id);
  try {
    return await work();
  } finally {
    underWay.delete(id);
  }
}

export function isUnderWay(id: string): boolean {
  return underWay.has(id);
}
