import { useWorkspace } from '../../workspace.ts';
import type { ReportDesk } from './report-desk.ts';

/** It stays as it is while other lenses are shown, and takes what ends meanwhile. */
export function useReportDesk() {
  const { kept, keep } = useWorkspace();
  const change = (part: Partial<ReportDesk>) =>
    keep(({ reportDesk }) => ({ reportDesk: { ...reportDesk, ...part } }));
  return { ...kept.reportDesk, change };
}
