/** In KiB with one decimal. */
export function formatKib(bytes: number): string {
  return (bytes / 1024).toFixed(1);
}
