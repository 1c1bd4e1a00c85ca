import { beginningOf } from '../cut-text.ts';
import type { WhiteLabelConfig } from '../daemon-registry/inputs/branding.ts';

/** Which identity may stand in a report that is handed on: it must bring everything itself, and run nothing. */

const LOGO_DATA_URI_RE = /^data:image\/(png|jpeg|webp|svg\+xml);base64,([A-Za-z0-9+/=\r\n]+)$/;
const HEX_COLOR_RE = /^#[0-9a-f]{6}$/i;
const MAX_LOGO_DATA_URI_LEN = 2_097_152;
const DEFAULT_ACCENT = '#0f172a';
const MAX_NAME_LENGTH = 120;
const MAX_FOOTER_LENGTH = 300;

/** An identity that passed every rule. */
export interface WhiteLabel {
  enabled: true;
  agencyName: string;
  logoDataUri: string | null;
  accentColor: string;
  footerText: string | null;
  hideProductCredit: boolean;
}

/** Null for reports without an identity. One that is turned off isn't looked at. */
export function validateWhiteLabelConfig(
  config: WhiteLabelConfig | null | undefined,
  defaultAccent = DEFAULT_ACCENT,
): WhiteLabel | null {
  if (!config?.enabled) return null;
  const agencyName = beginningOf(config.agencyName?.trim() ?? '', MAX_NAME_LENGTH);
  if (!agencyName)
    throw new Error('White-label agencyName is required when white-label branding is enabled.');
  return {
    enabled: true,
    agencyName,
    logoDataUri: sanitizeLogoDataUri(config.logoDataUri),
    accentColor: sanitizeAccentColor(config.accentColor, defaultAccent),
    footerText: beginningOf(config.footerText?.trim() ?? '', MAX_FOOTER_LENGTH) || null,
    hideProductCredit: config.hideProductCredit ?? false,
  };
}

export function sanitizeLogoDataUri(raw: string | null | undefined): string | null {
  const uri = raw?.trim();
  if (!uri) return null;
  if (uri.length > MAX_LOGO_DATA_URI_LEN) throw new Error('White-label logo data URI exceeds 2 MiB limit.');
  const [, type, text] = LOGO_DATA_URI_RE.exec(uri) ?? [];
  if (!type || !text) {
    throw new Error(
      'White-label logoDataUri must be a base64 data URI of type image/png, image/jpeg, image/webp, or image/svg+xml (external URLs and scripts are refused).',
    );
  }
  const payload = text.replace(/\s/g, '');
  const image = decoded(payload);
  if (!isOfType(image, type)) throw new Error('The logo contents do not match its image type.');
  if (type === 'svg+xml' && !isPlainDrawing(image)) {
    throw new Error('White-label SVG logo contains disallowed scripts, event handlers, or external URLs.');
  }
  return `data:image/${type};base64,${payload}`;
}

export function sanitizeAccentColor(raw: string | null | undefined, fallback = DEFAULT_ACCENT): string {
  const colour = raw?.trim();
  if (!colour) return fallback;
  if (HEX_COLOR_RE.test(colour)) return colour.toLowerCase();
  throw new Error(
    `White-label accentColor must be a 6-digit hex colour (#RRGGBB), got "${colour.slice(0, 32)}".`,
  );
}

/** The image, one character for each byte. */
function decoded(payload: string): string {
  try {
    return atob(payload);
  } catch {
    throw new Error('The logo must contain a complete base64 image.');
  }
}

function isOfType(image: string, type: string): boolean {
  if (type === 'png') return image.startsWith('\x89PNG\r\n\x1a\n');
  if (type === 'jpeg') return image.startsWith('\xff\xd8\xff');
  if (type === 'webp') return image.startsWith('RIFF') && image.startsWith('WEBP', 8);
  return true;
}

const SVG_NAMESPACE =
  /\sxmlns\s*=\s*(?:"http:\/\/www\.w3\.org\/2000\/svg"|'http:\/\/www\.w3\.org\/2000\/svg')/gi;

/** What could run, or fetch something, when the drawing is opened by itself. */
const REFUSED_IN_SVG = [
  /<(?:[\w-]+:)?(?:script|foreignObject|image|use|style|set|animate\w*)\b/i,
  /<\?|<!DOCTYPE|<!ENTITY/i,
  /\b(?:on[a-z]+|href|src|style)\s*=/i,
  /url\s*\(|@import|javascript:|https?:\/\//i,
];

/** Drawings are refused and never cleaned: what a cleaner misses would go out under the agency's name. */
function isPlainDrawing(image: string): boolean {
  const svg = image.replace(SVG_NAMESPACE, '');
  return !svg.includes('\0') && /<svg\b/i.test(svg) && !REFUSED_IN_SVG.some((found) => found.test(svg));
}
