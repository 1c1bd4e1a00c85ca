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
  changePresent: 'The page is as it was before the work. See that the change is live, then check again.',
} as const;

/**
 * The names are taken from the keys of the messages, which makes that object the one list of
 * checks. The labels below are a Record over this type, so a check added to the messages without a
 * label, or a label whose name has no message, fails to compile. The two texts serve opposite
 * outcomes: for `httpStatusOk` a failure reads "Page did not return HTTP 200." and a pass "Answers
 * with HTTP 200".
 */
export type CanaryCheck = keyof typeof CANARY_CHECK_MESSAGES;

/** What a check looks at, for one that passed. */
export const CANARY_CHECK_LABELS: Readonly<Record<CanaryCheck, string>> = {
  httpStatusOk: 'Answers with HTTP 200',
  redirectHopsOk: 'Redirects',
  h1Present: 'Main heading',
  navPresent: 'Navigation',
  ctaPresent: 'Call to action',
  rawHtmlTextOk: 'Visible text in the HTML',
  canonicalValid: 'Canonical URL',
  jsonLdValid: 'Structured data',
  deadAssetsOk: 'Page assets',
  robotsAiCrawlersOk: 'Crawler access',
  expectedCanonical: 'Expected canonical URL',
  expectedH1: 'Expected heading',
  finalUrl: 'Stays at its URL',
  fetch: 'Can be reached',
  changePresent: 'Change',
};
