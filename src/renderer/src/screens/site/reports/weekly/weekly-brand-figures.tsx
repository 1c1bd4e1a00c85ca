/*
 * Shows a site's week as a headline and a short list of measures. The inputs come from
 * useWeeklyInputs and are worded by weeklyReport; without them a single line says whether they are
 * loading or unavailable.
 */
import { weeklyReport } from '#shared/reports/weekly/weekly-report.ts';
import { valueText } from '#shared/reports/weekly/weekly-words.ts';
import { useSite } from '../../../../components/site/site-queries.ts';
import { useWeeklyInputs } from './use-weekly-inputs.ts';

/** A site's week in short, to show an identity on. */
export function WeeklyBrandFigures({ siteUid }: { siteUid: string }) {
  const { inputs, loading } = useWeeklyInputs(siteUid, useSite(siteUid));
  if (!inputs) {
    return <p>{loading ? 'Loading this week…' : 'Weekly figures unavailable for this site.'}</p>;
  }
  // A measure that covers 5 days gets "5 of 7 days" after its value; one with all 7 shows the
  // value alone.
  const { domain, current, offline, headline, measures } = weeklyReport(inputs);
  return (
    <>
      <p>
        {domain} · {current}
        {offline && ' · Saved figures'}
      </p>
      <strong>{headline}</strong>
      <dl>
        {measures.map(({ label, current: value, days }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              {valueText(value)}
              {days < 7 && <small> {days} of 7 days</small>}
            </dd>
          </div>
        ))}
      </dl>
    </>
  );
}
