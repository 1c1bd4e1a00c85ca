/** Whether a day is one of those in which Australia is on holiday, and everybody's searches change. */
export function isAroundChristmas(date: string): boolean {
  const day = date.slice(5);
  return day >= '12-20' || day <= '01-10';
}
