import { GOOGLE_CONSOLE } from '#shared/google-console.ts';

export interface GoogleService {
  /** As it stands in a sentence. */
  name: string;
  origin: string;
  /** Where it is switched on for a project. */
  consolePage: string;
  /** Whose access counts: the one Google account's, or that of a key without any. */
  access: 'account' | 'pagespeed_key';
}

/** The services of Google that are asked. */
export const GOOGLE_APIS = {
  searchConsole: {
    name: 'Search Console',
    origin: 'https://searchconsole.googleapis.com',
    consolePage: GOOGLE_CONSOLE.searchConsoleApi,
    access: 'account',
  },
  analyticsAdmin: {
    name: 'Analytics Admin',
    origin: 'https://analyticsadmin.googleapis.com',
    consolePage: GOOGLE_CONSOLE.analyticsAdminApi,
    access: 'account',
  },
  analyticsData: {
    name: 'Analytics Data',
    origin: 'https://analyticsdata.googleapis.com',
    consolePage: GOOGLE_CONSOLE.analyticsDataApi,
    access: 'account',
  },
  businessInformation: {
    name: 'Business Profile',
    origin: 'https://mybusinessbusinessinformation.googleapis.com',
    consolePage: GOOGLE_CONSOLE.businessInformationApi,
    access: 'account',
  },
  businessPerformance: {
    name: 'Business Profile Performance',
    origin: 'https://businessprofileperformance.googleapis.com',
    consolePage: GOOGLE_CONSOLE.businessPerformanceApi,
    access: 'account',
  },
  pageSpeed: {
    name: 'PageSpeed Insights',
    origin: 'https://www.googleapis.com',
    consolePage: GOOGLE_CONSOLE.pageSpeedApi,
    access: 'pagespeed_key',
  },
  chromeUxReport: {
    name: 'Chrome UX Report',
    origin: 'https://chromeuxreport.googleapis.com',
    consolePage: GOOGLE_CONSOLE.chromeUxReportApi,
    access: 'pagespeed_key',
  },
} as const satisfies Record<string, GoogleService>;

export type GoogleApi = keyof typeof GOOGLE_APIS;
