import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { useMemo } from 'react';
import { useCall } from '../../../../bridge/use-call.ts';
import { useReportDesk } from './use-report-desk.ts';

/** The report of the chosen month, as it would be exported now. */
export function useReportPreview(siteUid: string) {
  const { month } = useReportDesk();
  return useCall(
    'reports.preview',
    { siteUid, ...(month && { month }) },
    { siteUid, invalidateDomains: ['sites', 'timeline', 'runs'] },
  );
}

/** The digest that its file would have, by which one can tell whether an earlier file still says the same. */
export function useReportDigest(siteUid: string): string | null {
  const html = useReportPreview(siteUid).data?.html;
  return useMemo(
    () => (html === undefined ? null : bytesToHex(sha256(new TextEncoder().encode(html)))),
    [html],
  );
}
