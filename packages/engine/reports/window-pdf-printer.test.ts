import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { createWindowPdfPrinter } from './window-pdf-printer.ts';

test('reports are printed on A4, whatever size they ask for, and a print that takes too long is given up', async () => {
  const html = '<title>Acme</title><style>@page { size: A5 }</style><h1>Acme</h1>';
  const settings = { name: 'Notes', folder: temporaryFolder() };
  const pdf = await createWindowPdfPrinter(settings).print(html);
  // Points: 210 by 297 millimetres
  expect(pdf.toString('latin1')).toMatch(/\/MediaBox \[0 0 595\.\d+ 841\.\d+\]/);
  await expect(createWindowPdfPrinter(settings, 20).print(html)).rejects.toMatchObject({
    code: 'timeout',
    message: expect.stringContaining('within 20 milliseconds.'),
  });
});
