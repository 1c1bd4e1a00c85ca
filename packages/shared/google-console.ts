const CONSOLE = 'https://console.cloud.google.com';

/** The pages of Google Cloud on which an owner sets up a client and its project. */
export const GOOGLE_CONSOLE = {
  personalOnboarding: `${CONSOLE}/auth/overview/personal`,
  overview: `${CONSOLE}/auth/overview`,
  audience: `${CONSOLE}/auth/audience`,
  dataAccess: `${CONSOLE}/auth/scopes`,
  clients: `${CONSOLE}/auth/clients`,
  searchConsoleApi: `${CONSOLE}/apis/library/searchconsole.googleapis.com`,
  analyticsAdminApi: `${CONSOLE}/apis/library/analyticsadmin.googleapis.com`,
  analyticsDataApi: `${CONSOLE}/apis/library/analyticsdata.googleapis.com`,
  pageSpeedApi: `${CONSOLE}/apis/library/pagespeedonline.googleapis.com`,
  chromeUxReportApi: `${CONSOLE}/apis/library/chromeuxreport.googleapis.com`,
  businessInformationApi: `${CONSOLE}/apis/library/mybusinessbusinessinformation.googleapis.com`,
  businessPerformanceApi: `${CONSOLE}/apis/library/businessprofileperformance.googleapis.com`,
  credentials: `${CONSOLE}/apis/credentials`,
} as const;
