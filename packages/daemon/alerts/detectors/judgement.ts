import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { AlertDetector, AlertKind } from '#shared/alert-kinds.ts';
import type { AlertSeverity, DetectorStatus } from '#shared/daemon-registry/outputs/alerts.ts';
import type { ServiceContext } from '../../service-context.ts';

/** Looks at what is stored of a site. It fetches nothing. */
export interface Detector {
  name: AlertDetector;
  judge: (service: ServiceContext, site: SiteRow, open: readonly AlertRow[]) => Judgement;
}

/** What a detector says of a site. An open alert that it neither finds again nor leaves undecided is over. */
export interface Judgement {
  /** Why it could not judge, in a sentence. */
  cannotRun?: string;
  /** The time of what it looked at. */
  evaluatedAt: string | null;
  conditions: AlertCondition[];
  /** The keys of open alerts about which nothing can be said now. */
  undecided?: readonly string[];
  quiet?: QuietReason[];
  /** The fetches with which later ones are compared from now on, since the owner knows what they show. */
  baselines?: number[];
}

export interface AlertCondition {
  kind: AlertKind;
  /** What tells this one apart from others of its kind on the same site. */
  subject?: string;
  severity: AlertSeverity;
  /** The news in a few words, beside which the site and the kind of alert are shown. */
  headline: string;
  /** One sentence for the owner. */
  summary: string;
  evidence: Readonly<Record<string, unknown>>;
}

/** Why something that may be wrong raises no alert, or not yet. */
export interface QuietReason {
  code: QuietCode;
  subject?: string;
  /** One sentence for the owner. */
  text: string;
}

/** What was seen once has to be seen again before it counts; the next look comes sooner. */
export type QuietCode =
  | 'seen_once'
  | 'too_short'
  | 'offline'
  | 'turned_away'
  | 'site_down'
  | 'certificate_expired'
  | 'public_holiday';

export function cannotRun(
  reason: string,
  open: readonly AlertRow[] = [],
  evaluatedAt: string | null = null,
): Judgement {
  return { cannotRun: reason, evaluatedAt, conditions: [], undecided: keysOf(open) };
}

export function keysOf(alerts: readonly AlertRow[]): string[] {
  return alerts.map(({ alert_key: key }) => key);
}

export type StoredQuiet = DetectorStatus['quiet'][number];

export function storedQuiet({ code, subject, text }: QuietReason): StoredQuiet {
  return { code, subject: subject ?? null, data: { text } };
}
