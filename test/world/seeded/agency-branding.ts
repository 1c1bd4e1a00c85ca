import type { WhiteLabelConfig } from '#shared/daemon-registry/inputs/branding.ts';

const GREEN = '#17594a';
/** A fern on a round ground. */
const LOGO = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48"><circle cx="24" cy="24" r="24" fill="${GREEN}"/><path d="M15 41C18 29 24 20 35 11.5M16.5 36.5L26.7 37.2M16.5 36.5L11.4 27.7M18.2 31.2L26.8 32.4M18.2 31.2L14.4 23.4M20.6 26.4L27.5 27.9M20.6 26.4L17.9 19.8M23.6 22L28.9 23.5M23.6 22L21.9 16.7M27.2 18.2L31 19.6M27.2 18.2L26.2 14.3" fill="none" stroke="#f7f3ea" stroke-width="2.6" stroke-linecap="round" stroke-linejoin="round"/></svg>`;

/** What the agency's reports and pitches carry. */
export const AGENCY_BRANDING: WhiteLabelConfig = {
  enabled: true,
  agencyName: 'Pennyfern Digital',
  logoDataUri: `data:image/svg+xml;base64,${btoa(LOGO)}`,
  accentColor: GREEN,
  footerText: '14 Ryrie Lane, Hobart · 03 5550 0142 · hello@pennyfern.com.au',
  hideProductCredit: false,
};
