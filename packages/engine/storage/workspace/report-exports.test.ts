import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  getReportExport,
  listPublishedReportExports,
  listReportExports,
  recordReportExport,
  setReportExportPdf,
  setReportExportPublication,
  updateReportExportPublish,
} from './report-exports.ts';

test('the record of a publication outlives the publication and leaves other details alone', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const report = { siteUid, format: 'html', title: 'July' } as const;
  const { id, window_days } = recordReportExport(store, { ...report, metadata: { month: '2026-07' } });
  recordReportExport(store, { ...report, metadata: { publication: 'planned' } });
  expect(window_days).toBe(28);
  expect(listPublishedReportExports(store)).toEqual([]);

  const live = { publishTarget: 'pub_1', publishedUrl: 'https://reports.example/july' };
  setReportExportPublication(store, id, { state: 'live', warnings: [] }, live);
  const takenDown = { publishTarget: 'pub_1', publishedUrl: null };
  const unpublished = setReportExportPublication(store, id, { state: 'unpublished' }, takenDown);
  expect(unpublished).toMatchObject({ publish_target: 'pub_1', published_url: null });
  expect(JSON.parse(unpublished!.metadata_json)).toEqual({
    month: '2026-07',
    publication: { state: 'unpublished' },
  });
  expect(listPublishedReportExports(store, siteUid)).toEqual([unpublished]);
  expect(listPublishedReportExports(store, siteIn(store))).toEqual([]);

  updateReportExportPublish(store, id, live);
  const saved = setReportExportPdf(store, id, '/home/ann/july.pdf', '2026-08-05T00:00:00Z');
  expect(saved).toEqual({
    ...unpublished,
    published_url: live.publishedUrl,
    pdf_path: '/home/ann/july.pdf',
    pdf_saved_at: '2026-08-05T00:00:00Z',
  });
  expect(getReportExport(store, id)).toEqual(saved);
  expect(listReportExports(store, siteUid)).toHaveLength(2);
  expect(setReportExportPdf(store, 'rep_none', '', '')).toBeNull();
});
