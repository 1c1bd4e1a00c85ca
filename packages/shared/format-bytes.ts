const KIB = 1024;
const MIB = 1024 * KIB;
const GIB = 1024 * MIB;

/** The size of a file, such as "1.5 GiB". A begun KiB counts as one. */
export function formatBytes(bytes: number): string {
  if (bytes >= GIB) return `${(bytes / GIB).toFixed(1)} GiB`;
  if (bytes >= MIB) return `${(bytes / MIB).toFixed(1)} MiB`;
  return `${Math.max(1, Math.ceil(bytes / KIB))} KiB`;
}
