import {
  appendFileSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { PdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { addSite } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';

/** A site with one exported report. The printer gives back what it is given, unless another one is put in. */
async function exportReport(printer: PdfPrinter = { print: async (html) => Buffer.from(html) }) {
  const world = await startWorld();
  const siteUid = await addSite(world, 'acme');
  const { result } = await world.call('reports.export', { siteUid });
  const { exportId, htmlPath } = result!;
  const { ask, opened } = await askBridge(world, { printPdf: printer });
  const folder = dirname(htmlPath);
  return {
    world,
    ask,
    opened,
    siteUid,
    exportId,
    htmlPath,
    folder,
    save: () => ask('reports.savePdf', { siteUid, exportId }),
    pdfs: () => readdirSync(folder).filter((name) => name.endsWith('.pdf')),
  };
}

test('a report is printed beside its file as often as wanted, and the last PDF is listed and opened', async () => {
  const { world, ask, opened, siteUid, exportId, htmlPath, save } = await exportReport();
  const stem = htmlPath.replace(/\.html$/, '');
  writeFileSync(`${stem}.pdf`, 'Mine');
  const html = readFileSync(htmlPath, 'utf8');
  expect(await save()).toEqual({
    pdfPath: `${stem}-2.pdf`,
    bytes: Buffer.byteLength(html),
    recorded: true,
    note: null,
  });
  expect((await Promise.all([save(), save()])).map(({ pdfPath }) => pdfPath).sort()).toEqual([
    `${stem}-3.pdf`,
    `${stem}-4.pdf`,
  ]);
  expect(readFileSync(`${stem}.pdf`, 'utf8')).toBe('Mine');
  expect(readFileSync(`${stem}-2.pdf`, 'utf8')).toBe(html);
  if (process.platform !== 'win32') expect(statSync(`${stem}-2.pdf`).mode & 0o777).toBe(0o600);

  const list = async () => (await ask('reports.list', { siteUid })).exports[0]!;
  const { pdf_path: pdfPath } = await list();
  expect(await list()).toMatchObject({ id: exportId, html_exists: true, pdf_exists: true });
  const pdf = { siteUid, exportId, format: 'pdf' } as const;
  expect(await ask('reports.openExport', pdf)).toEqual({ opened: true, message: null });
  expect(opened).toEqual([pdfPath]);

  const program = join(dirname(htmlPath), 'report.pdf.command');
  writeFileSync(program, 'exit');
  await world.call('reports.recordPdf', { siteUid, exportId, pdfPath: program });
  expect(await ask('reports.openExport', pdf)).toMatchObject({ opened: false });
  await world.call('reports.recordPdf', { siteUid, exportId, pdfPath: pdfPath! });

  rmSync(pdfPath!);
  expect(await list()).toMatchObject({ html_exists: true, pdf_exists: false });
  const gone = { opened: false, message: expect.stringContaining('no longer where Drumel saved it') };
  expect(await ask('reports.openExport', pdf)).toEqual(gone);
  const foreign = { siteUid: await addSite(world, 'other'), exportId };
  const refusal = {
    opened: false,
    message: expect.stringContaining('not one Drumel recorded for this site'),
  };
  expect(await ask('reports.openExport', foreign)).toEqual(refusal);
  await expect(ask('reports.savePdf', foreign)).rejects.toMatchObject({ code: 'not_found' });
  expect(opened).toHaveLength(1);
});

test('a file that was edited or has gone is not printed, and none is without windows', async () => {
  const { world, siteUid, exportId, htmlPath, folder, save, pdfs } = await exportReport();
  const { ask } = await askBridge(world);
  const refusal = { code: 'provider_unavailable' };
  await expect(ask('reports.savePdf', { siteUid, exportId })).rejects.toMatchObject(refusal);
  appendFileSync(htmlPath, ' ');
  await expect(save()).rejects.toMatchObject({ code: 'conflict' });
  renameSync(htmlPath, join(folder, 'moved.html'));
  await expect(save()).rejects.toMatchObject({ code: 'not_found' });
  expect(pdfs()).toEqual([]);
});

test('a PDF that can not be written, as on a full disk, leaves nothing behind', async () => {
  const { save, pdfs } = await exportReport({ print: async () => ({ length: 1 }) as Buffer });
  await expect(save()).rejects.toMatchObject({
    code: 'storage_unavailable',
    message: expect.stringMatching(/^The PDF could not be saved: /),
  });
  expect(pdfs()).toEqual([]);
});

test('a PDF that the service could not note is kept, and that is said', async () => {
  const printer: PdfPrinter = {
    print: async () => {
      await world.service.stop();
      return Buffer.from('%PDF-1.4');
    },
  };
  const { world, save, pdfs } = await exportReport(printer);
  expect(await save()).toMatchObject({
    recorded: false,
    note: expect.stringMatching(/^The PDF was saved, but Drumel could not note it/),
  });
  expect(pdfs()).toHaveLength(1);
});
