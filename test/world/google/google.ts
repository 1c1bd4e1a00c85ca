import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import type { Internet } from '../internet/internet.ts';
import { Accounts } from './accounts.ts';
import { Analytics } from './analytics.ts';
import { BusinessProfile } from './business-profile.ts';
import { PageSpeed } from './page-speed.ts';
import { refusals } from './refusals.ts';
import { SearchConsole } from './search-console.ts';

const CALLS = {
  token: /^oauth2\.googleapis\.com\/token$/,
  revoke: /^oauth2\.googleapis\.com\/revoke$/,
  sites: /^searchconsole\.googleapis\.com\/webmasters\/v3\/sites$/,
  searchAnalytics: /^searchconsole\..+\/searchAnalytics\/query$/,
  sitemaps: /^searchconsole\..+\/sitemaps$/,
  urlInspection: /^searchconsole\..+\/urlInspection\/index:inspect$/,
  accountSummaries: /^analyticsadmin\..+\/accountSummaries$/,
  property: /^analyticsadmin\..+\/properties\//,
  metadata: /^analyticsdata\..+\/metadata$/,
  runReport: /^analyticsdata\..+:runReport$/,
  profileLocations: /^mybusinessbusinessinformation\..+\/locations$/,
  profileFigures: /^businessprofileperformance\..+:fetchMultiDailyMetricsTimeSeries$/,
  profileTerms: /^businessprofileperformance\..+\/searchkeywords\/impressions\/monthly$/,
  pageSpeed: /^www\.googleapis\.com\/pagespeedonline\/v5\/runPagespeed$/,
  visitorRecord: /^chromeuxreport\..+:queryRecord$/,
};
export type GoogleCall = keyof typeof CALLS;

export interface AskedOfGoogle {
  call: GoogleCall;
  path: string;
  query: Record<string, string>;
  /** What was sent: the JSON, or the fields of a form. */
  body: Record<string, unknown>;
}

interface Exception {
  answer: () => Response | Promise<Response>;
  times: number;
}

/**
 * Google as far as the service asks it. What it answers follows from what the test puts into its parts, in the forms
 * and with the quirks of the real one.
 */
export class StandInGoogle {
  readonly accounts = new Accounts();
  readonly searchConsole = new SearchConsole();
  readonly analytics = new Analytics();
  readonly businessProfile = new BusinessProfile();
  readonly pageSpeed = new PageSpeed();
  /** All that it was asked, oldest first. */
  readonly asked: AskedOfGoogle[] = [];
  readonly #exceptions = new Map<GoogleCall, Exception[]>();

  constructor(internet: Internet) {
    for (const name of [
      'oauth2',
      'searchconsole',
      'analyticsadmin',
      'analyticsdata',
      'mybusinessbusinessinformation',
      'businessprofileperformance',
      'www',
      'chromeuxreport',
    ]) {
      internet.host(`${name}.googleapis.com`, (request) => this.#answer(request));
    }
  }

  askedFor(call: GoogleCall): AskedOfGoogle[] {
    return this.asked.filter((asked) => asked.call === call);
  }

  /** Has the next calls of a kind answered otherwise, mostly by one of the `refusals`. */
  instead(call: GoogleCall, answer: Exception['answer'], times = 1): void {
    this.#exceptions.getOrInsertComputed(call, () => []).push({ answer, times });
  }

  async #answer(request: Request): Promise<Response> {
    const { host, pathname, searchParams } = new URL(request.url);
    const call = Object.keys(CALLS).find((name) => CALLS[name as GoogleCall].test(host + pathname)) as
      | GoogleCall
      | undefined;
    if (!call) return refusals.notFound('Not found.');
    const sent = await request.text();
    const isForm = call === 'token' || call === 'revoke';
    const body = isForm ? Object.fromEntries(new URLSearchParams(sent)) : sent ? JSON.parse(sent) : {};
    this.asked.push({ call, path: pathname, query: Object.fromEntries(searchParams), body });

    const exception = this.#exceptions.get(call)?.find(({ times }) => times > 0);
    if (exception) {
      exception.times -= 1;
      return exception.answer();
    }
    if (isForm) return this.accounts.answer(pathname, body);
    const key = request.headers.get('x-goog-api-key') ?? searchParams.get('key');
    if (call === 'pageSpeed') return this.pageSpeed.run(searchParams, key);
    if (call === 'visitorRecord') return this.pageSpeed.visitorRecord(body, key);

    const isSearch = host.startsWith('searchconsole');
    const isProfile = call.startsWith('profile');
    const scope = isSearch
      ? GOOGLE_SCOPES.searchConsole
      : isProfile
        ? GOOGLE_SCOPES.businessProfile
        : GOOGLE_SCOPES.analytics;
    const refusal = this.accounts.refusalFor(request.headers.get('authorization'), scope);
    if (refusal) return refusal;
    if (isSearch) return this.searchConsole.answer(pathname, body);
    if (call === 'profileLocations') return this.businessProfile.answerInformation(pathname, searchParams);
    if (isProfile) return this.businessProfile.answerPerformance(pathname, searchParams);
    return host.startsWith('analyticsadmin')
      ? this.analytics.answerAdmin(pathname, searchParams)
      : this.analytics.answerData(pathname, body);
  }
}
