import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

interface LcpBand {
  word: string;
  tone: Extract<StatusTone, 'pass' | 'warn' | 'fail'>;
}

/** How soon a phone shows a page's main content, by the thresholds of Google's Core Web Vitals. */
export function lcpBand(ms: number): LcpBand {
  if (ms <= 2500) return { word: 'good', tone: 'pass' };
  return ms <= 4000 ? { word: 'needs work', tone: 'warn' } : { word: 'poor', tone: 'fail' };
}
