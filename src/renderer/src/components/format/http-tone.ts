import type { StatusTone } from '../pieces/status-badge.tsx';

/** How good an answer a page gave, by its HTTP status. */
export function httpTone(status: number): StatusTone {
  if (status < 300) return 'pass';
  return status < 400 ? 'warn' : 'fail';
}
