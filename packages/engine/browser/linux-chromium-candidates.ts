/** Where Linux has a browser that can render a page, in the order to look. */
export const LINUX_CHROMIUM_CANDIDATES = [
  { path: '/usr/bin/chromium', label: 'Chromium' },
  { path: '/usr/bin/chromium-browser', label: 'Chromium' },
  { path: '/opt/google/chrome/chrome', label: 'Google Chrome' },
  { path: '/usr/bin/google-chrome', label: 'Google Chrome' },
  { path: '/usr/bin/google-chrome-stable', label: 'Google Chrome' },
] as const;
