/*
 * Drafts a plain-text update for a site's owner out of the site's history and its opportunity
 * review. The history is diagnosed into findings, which are weighed against the same comparison a
 * year before, so that ordinary swings are marked as such. Findings, caveats and the next step are
 * then joined into one text, whose arrows and stored dates `inWords` turns into prose at the very
 * end.
 */
import { diagnoseHistory } from '#shared/history/diagnose-history.ts';
import { siteHistoryInput } from '#shared/history/site-history.ts';
import { plainDate } from '#shared/plain-date.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { whoseForClient } from '#shared/search/whose-figures.ts';
import { usualFindings } from '../../insight/briefing/usual-findings.ts';
import { yearBefore } from '../../insight/usual-change.ts';
import { onlyOneCountry } from '../../sites/country-code.ts';
import { madeTool } from '../agent-tool.ts';

const USUAL = 'Such a change can come by chance or with the season.';

export const clientBrief = madeTool({
  about: 'A short update on a site for its owner, as a draft to look over. Sends and publishes nothing.',
  takes: siteHistoryInput,
  async answer(input, ask) {
    const { siteUid } = input;
    const [{ site }, history, { url, confidence, through }] = await Promise.all([
      ask('sites.get', { siteUid }),
      ask('site.history', input),
      ask('site.opportunityReview', { siteUid }),
    ]);
    const { days, previous, current } = history;
    const before = yearBefore(history);
    // This has to wait for the first history, because both of its end dates are derived from that
    // one.
    const yearAgo = await ask('site.history', {
      siteUid,
      days,
      endDate: before.current.endDate,
      compareEndDate: before.previous.endDate,
    });
    const isUsual = usualFindings(history, yearAgo);
    const { headline, findings, caveats, coverage, next } = diagnoseHistory(history);
    // The dates compare as text, which holds for year-month-day. The review counts only if its
    // figures end inside the current period, first and last day included.
    const isLatest = through !== null && through >= current.startDate && through <= current.endDate;
    // What one page lost for a reason can be too little to tell by the totals, and is no chance.
    const hasLostPage = isLatest && url !== null && (confidence === 'strong' || confidence === 'moderate');
    // One click finding beyond the usual is enough to drop the chance note from all findings, as
    // is a lost page. Otherwise the draft could blame the season for a change that has a cause.
    const hasReason = hasLostPage || findings.some((each) => each.metric === 'clicks' && !isUsual(each));
    const changes = findings.map((finding) => {
      const note = !hasReason && isUsual(finding) ? ` ${USUAL}` : '';
      return `- ${finding.title}: ${finding.detail}${note}`;
    });
    // Without search figures there is nothing that a country filter could have narrowed, so its
    // caveat is left out.
    const country = history.searchThrough === null ? null : onlyOneCountry(history.filterScope);
    const gaps = [...whoseForClient(history), country, ...caveats]
      .filter((caveat) => caveat !== null)
      .map((caveat) => `- ${caveat}`);
    const range = ({ startDate, endDate }: typeof current) => plainDateRange(startDate, endDate);
    return {
      status: 'draft_not_sent',
      draft: inWords(
        [
          `${site.name}, ${range(current)}, compared with ${range(previous)}`,
          '',
          ...(changes.length > 0 ? changes : [`${headline}.`]),
          ...(gaps.length > 0 ? ['', 'To bear in mind:', ...gaps] : []),
          '',
          `Next: ${next}`,
        ].join('\n'),
      ),
      coverage,
    };
  },
});

/** Findings are short notes, with arrows and dates as they are stored. A client reads sentences. */
function inWords(notes: string): string {
  // A match that `plainDate` can't turn into a date stays as it was written.
  return notes.replaceAll(' → ', ' to ').replace(/\b\d{4}-\d{2}-\d{2}\b/g, (day) => plainDate(day) ?? day);
}
