/** Every kind of site alert. Each is a kind of Inbox entry too. */
export const ALERT_KINDS = [
  'site_down',
  'traffic_drop',
  'robots_unreachable',
  'robots_disallow_all',
  'robots_blocks_pages',
  'robots_removed',
  'sitemap_missing',
  'sitemap_unreachable',
  'sitemap_invalid',
  'sitemap_collapsed',
  'dead_url',
  'certificate_expiring',
  'certificate_expired',
] as const;

export type AlertKind = (typeof ALERT_KINDS)[number];

/** What looks for alerts. One detector can raise several kinds. */
export const ALERT_DETECTORS = [
  'site_down',
  'traffic_drop',
  'robots_sitemap',
  'dead_urls',
  'certificate_expiry',
] as const;

export type AlertDetector = (typeof ALERT_DETECTORS)[number];

/** The switches of the alert settings with every kind turned on. */
export const ALL_ALERT_KINDS_ON = Object.freeze(
  Object.fromEntries(ALERT_KINDS.map((kind) => [kind, true])),
) as Readonly<Record<AlertKind, boolean>>;

export function isAlertKind(value: unknown): value is AlertKind {
  return (ALERT_KINDS as readonly unknown[]).includes(value);
}
