/*
 * Builds the text of the README from the site's name and the counts of the finished export. It
 * reads no files itself, so its figures are as right as those handed in.
 */
import { basename } from 'node:path';
import type { SiteIdentity } from '#engine/site-data/site-identity.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { plural } from '#shared/plain-number.ts';
import type { WrittenTable } from './write-site-tables.ts';

export interface Exported {
  createdAt: string;
  tables: readonly WrittenTable[];
  /**
   * Counts only files that were found. Those that are gone are in the next member and not in this
   * one.
   */
  evidence: number;
  /** Evidence that the tables name and that is gone. */
  missing: number;
  reports: number;
}

/** Explains each file of an export to whoever opens it, perhaps years later. */
export function readme(
  { name, domain }: SiteIdentity,
  { createdAt, tables, evidence, missing, reports }: Exported,
): string {
  // Lines about missing files and reports appear only when there are some, as an empty array adds
  // nothing. The last empty string ends the text with a line break.
  return [
    `${name} (${domain})`,
    `Everything that ${PRODUCT_NAME} held about this site on ${createdAt}.`,
    '',
    'tables: files that Excel, Numbers and Google Sheets open. Times are in UTC. A text that a spreadsheet would',
    "take for a formula begins with an apostrophe (').",
    ...tables.map(({ file, holds, rows }) => `  ${basename(file)}: ${holds} (${plural(rows, 'row')})`),
    '',
    `evidence: ${plural(evidence, 'file')} with pages, pictures and answers as they were collected. The tables name`,
    'them by the same long names.',
    ...(missing > 0
      ? [`  ${plural(missing, 'file')} named there can no longer be found on this computer.`]
      : []),
    ...(reports > 0 ? ['', `reports: ${plural(reports, 'report')}, as made.`] : []),
    '',
  ].join('\r\n');
}
