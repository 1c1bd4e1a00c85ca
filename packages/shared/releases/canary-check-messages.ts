/** What a person reads when a check of a live page fails, by the check's name. */
export const CANARY_CHECK_MESSAGES = {
  httpStatusOk: 'Page did not return HTTP 200.',
  redirectHopsOk: 'Too many redirects.',
  h1Present: 'Main heading missing.',
  navPresent: 'Navigation missing.',
  ctaPresent: 'Call to action missing.',
  rawHtmlTextOk: 'Too little visible text in the HTML.',
  canonicalValid: 'Canonical URL missing or invalid.',
  jsonLdValid: 'Structured data missing or invalid.',
  deadAssetsOk: 'Some page assets failed to load.',
  robotsAiCrawlersOk: 'Crawler access could not be confirmed.',
  expectedCanonical: 'Canonical URL differs from the expected page.',
  expectedH1: 'Heading differs from the expected text.',
  finalUrl: 'The page redirected to a different URL.',
  fetch: 'The page could not be reached.',
} as const;

export type CanaryCheck = keyof typeof CANARY_CHECK_MESSAGES;
