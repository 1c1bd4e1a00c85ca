import { AppError } from '#shared/errors/app-error.ts';
import { plainDate } from '#shared/plain-date.ts';
import { collector, type Source } from '../collector.ts';
import { analyticsProperty } from './analytics-property.ts';
import { collectBreakdown } from './collect-breakdown.ts';
import { collectVisits } from './collect-visits.ts';

const SOURCE: Source = { name: 'Google Analytics', setting: 'ga4_property_id' };

/** A site's visits by day, with where those from organic search came from and where they landed. */
export const analytics = collector(SOURCE, async (site, helpers) => {
  const property = analyticsProperty(site);
  if (property === null) return { got: null, missing: [] };
  if (!/^properties\/\d+$/.test(property)) throw notAProperty();
  const visits = await collectVisits(site, property, helpers);
  if (visits === null) return { got: 'Google Analytics has not reported any visits yet.', missing: [] };
  await collectBreakdown(site.site_uid, property, 'sessionSource', helpers);
  await collectBreakdown(site.site_uid, property, 'landingPage', helpers);
  const howCounted = visits.isSampled ? ' Google estimated them from a sample.' : '';
  return { got: `Visits up to ${plainDate(visits.last)}.${howCounted}`, missing: [] };
});

/** Mostly a measurement ID, "G-" and letters, which stands where people look first. */
function notAProperty(): AppError {
  return new AppError(
    'invalid_input',
    "The site's Google Analytics property ID is not valid: it has to be digits only.",
    { field: 'ga4_property_id' },
    "Choose the property in the site's settings, under Profile and data sources.",
  );
}
