import { certificateExpiry } from './certificate-expiry.ts';
import { deadUrls } from './dead-urls.ts';
import type { Detector } from './judgement.ts';
import { robotsAndSitemap } from './robots-sitemap.ts';
import { siteDown } from './site-down.ts';
import { trafficDrop } from './traffic-drop.ts';

export const detectors: readonly Detector[] = [
  siteDown,
  trafficDrop,
  robotsAndSitemap,
  deadUrls,
  certificateExpiry,
];
