import {
  amount,
  comparisonWithScope,
  evidence,
  WEEKLY_METRICS,
  WEEKLY_STATES,
  type WeeklyEntry,
} from './weekly-words.ts';

/** The report as text for a message or a ticket. */
export function markdown(entries: readonly WeeklyEntry[]): string {
  return [
    '# Weekly portfolio report',
    '',
    'Search Console dates use Pacific time. Visits use Analytics property dates. Competitor checks use UTC.',
    '',
    ...entries.flatMap(entryLines),
  ].join('\n');
}

function entryLines({ name, site }: WeeklyEntry): string[] {
  return [
    `## ${inHeading(name)} · ${WEEKLY_STATES[site.state]}`,
    comparisonWithScope(site),
    '',
    site.headline,
    site.next,
    '',
    ...WEEKLY_METRICS.map(
      (metric) =>
        `- ${metric.words} · ${amount(site, 'current', metric)} (previously ${amount(site, 'previous', metric)})`,
    ),
    ...evidence(site).map((note) => `- ${note}`),
    '',
  ];
}

/** A name may hold anything, and must stay one line of plain text. */
function inHeading(name: string): string {
  return name.replace(/\s+/g, ' ').replace(/[\\`*_{}[\]()<>#!|]/g, '\\$&');
}
