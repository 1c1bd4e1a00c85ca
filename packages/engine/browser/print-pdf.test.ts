import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { type PdfOptions, printPdf } from './print-pdf.ts';

const OPTIONS: PdfOptions = {
  paper: { width: 8.27, height: 11.69 },
  margins: { top: 0.6, bottom: 0.6, left: 0.5, right: 0.5 },
  header: '<span class=title></span>',
  footer: '<span class=pageNumber></span>',
};

test('prints a document as it stands, on the paper asked for', async () => {
  const settings = { name: 'Notes', folder: temporaryFolder() };
  const html = `<title>Report é</title><style>@page { size: A5 }</style><h1>One</h1>
    <script>document.body.append(document.createElement('hr')); document.title = 'Changed'</script>
    <h1 style="break-before: page">Two</h1>`;
  const pdf = (await printPdf(settings, html, OPTIONS)).toString('latin1');
  expect(pdf).toMatch(/^%PDF-/);
  expect(pdf.match(/\/Type \/Page\b/g)).toHaveLength(2);
  expect(pdf).toContain('/MediaBox [0 0 595.');
  expect(pdf).toContain('/Marked true');
  expect(pdf).toContain(
    `/Title <${Buffer.from('\ufeffReport é', 'utf16le').swap16().toString('hex').toUpperCase()}>`,
  );
  expect(readdirSync(join(settings.folder, 'temporary'))).toEqual([]);
});

test('gives up when told to, and leaves nothing behind', async () => {
  const settings = { name: 'Notes', folder: temporaryFolder() };
  const signal = AbortSignal.timeout(50);
  await expect(printPdf(settings, '<p>Late', { ...OPTIONS, signal })).rejects.toThrow(/timeout/);
  const temporary = join(settings.folder, 'temporary');
  expect(existsSync(temporary) && readdirSync(temporary)).toEqual([]);
});
