/*
 * Builds the text as a list of lines and joins them at the end. The general lines come first, then
 * a block for each site in the order given. What to put first was settled in the Briefing that is
 * passed in; the phrases for single figures come from the words module.
 */
import type { BriefingSite, DailyBriefing } from '#shared/briefing/daily-briefing.ts';
import type { DigestSummary } from '#shared/daemon-registry/outputs/alerts.ts';
import { LOCALE } from '#shared/plain-date.ts';
import { whoseFigures } from '#shared/search/whose-figures.ts';
import { clickText, dateLabel, delta, freezeText, trafficText } from './briefing-words.ts';
import type { Briefing } from './read-briefing.ts';

/** The briefing as plain text, for an email or a note. */
export function briefingText(
  { generatedAt }: DailyBriefing,
  { sites, headline, reviewFirst }: Briefing,
  digest: DigestSummary | undefined,
): string {
  const lines = [`Daily briefing · ${dateLabel(generatedAt)}`];
  // Needs both: the headline may exist without a digest, but the time it counts from comes from
  // the digest.
  if (digest && headline) lines.push(`Since ${new Date(digest.since).toLocaleString(LOCALE)} · ${headline}`);
  if (reviewFirst) {
    const { site_name, title, action } = reviewFirst;
    // Filtering before joining keeps a missing site name or label from leaving a stray separator.
    lines.push(`Review first · ${[site_name, title, action.label].filter(Boolean).join(' · ')}`);
  }
  return [...lines, ...sites.flatMap(siteLines)].join('\n');
}

function siteLines(site: BriefingSite): string[] {
  const { name, domain, search, traffic, freeze } = site;
  const { scope, current, change, stale } = search;
  const dates = current ? `${current.startDate} to ${current.endDate} · ` : '';
  // Tested against null, because a change of 0 is a real comparison and reads "0 vs prior week".
  const compared = change === null ? 'No complete comparison' : `${delta(change)} vs prior week`;
  // Answers a list of one line or none, so that spreading it adds no blank line when there is no
  // leading row.
  const ranked = (title: string, row: typeof traffic.leadingSource) =>
    row ? [`${title} · ${row.key} (${row.sessions})`] : [];
  // The empty string at the start sets each site apart from what stands above it.
  return [
    '',
    `${name} (${domain})`,
    `Google Search (${scope}) · ${dates}${clickText(site)} · ${compared}${stale ? ' · Older dates' : ''}`,
    `GA4 organic · ${traffic.startDate} to ${traffic.endDate} · ${trafficText(site)}`,
    ...whoseFigures({ ...search, ...traffic }),
    ...ranked('Top source', traffic.leadingSource),
    ...ranked('Top landing page', traffic.leadingPage),
    ...(freeze.active ? [freezeText(site)] : []),
  ];
}
