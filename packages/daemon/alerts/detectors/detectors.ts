/*
 * Gathers the detectors into one ordered list, built from a record so that a name in AlertDetector
 * without its detector fails to compile.
 */
import type { AlertDetector } from '#shared/alert-kinds.ts';
import { certificateExpiry } from './certificate-expiry.ts';
import { deadUrls } from './dead-urls.ts';
import type { Detector } from './judgement.ts';
import { robotsAndSitemap } from './robots-sitemap.ts';
import { siteDown } from './site-down.ts';
import { trafficDrop } from './traffic-drop.ts';

/** In the order in which they judge, and are listed. */
const BY_NAME: Readonly<Record<AlertDetector, Detector>> = {
  site_down: siteDown,
  traffic_drop: trafficDrop,
  robots_sitemap: robotsAndSitemap,
  dead_urls: deadUrls,
  certificate_expiry: certificateExpiry,
};

/**
 * Object.values follows the order in which the keys are written above.
 */
export const detectors: readonly Detector[] = Object.values(BY_NAME);
