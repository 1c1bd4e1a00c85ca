/** What Google's client ids end in. */
export const GOOGLE_CLIENT_ID_SUFFIX = '.apps.googleusercontent.com';

/** The forms of an OAuth client's id and secret, which the window checks before saving and the service again. */
export const GOOGLE_CLIENT_ID_PATTERN = /^\d{5,24}-[a-z0-9]{8,64}\.apps\.googleusercontent\.com$/;
export const GOOGLE_CLIENT_SECRET_PATTERN = /^[A-Za-z0-9_-]{16,96}$/;

/** What a sign-in can ask Google for. */
export const GOOGLE_SCOPES = {
  searchConsole: 'https://www.googleapis.com/auth/webmasters.readonly',
  analytics: 'https://www.googleapis.com/auth/analytics.readonly',
  businessProfile: 'https://www.googleapis.com/auth/business.manage',
} as const;

/** What each opens, by the name that Google gives it. */
export const GOOGLE_SOURCES = [
  { scope: GOOGLE_SCOPES.searchConsole, name: 'Search Console' },
  { scope: GOOGLE_SCOPES.analytics, name: 'Google Analytics' },
  { scope: GOOGLE_SCOPES.businessProfile, name: 'Business Profile' },
] as const;
