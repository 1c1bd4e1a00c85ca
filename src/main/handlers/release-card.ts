/*
 * Turns a stored release, and its computed verdict card if there is one, into the record that is
 * shown. The list columns are parsed from JSON and the numeric freeze flag becomes a boolean.
 * Without a card there are no metrics, and the stored values stand in.
 */
import type { ReadBackMetrics, ReleaseCard } from '#bridge/records/release-card.ts';
import { dayIn } from '#shared/calendar-day.ts';
import { computerTimeZone } from '#shared/computer-time-zone.ts';
import type { SiteReleaseRecord } from '#shared/daemon-registry/outputs/releases.ts';
import { parseJson } from '#shared/parse-json.ts';
import { freezeHolds } from '#shared/releases/active-freeze.ts';
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import { textsIn } from '#shared/texts-in.ts';

/** A stored release with its read-back, where it has one. A damaged list counts as none, so that the rest can be shown. */
export function mapReleaseCard(release: SiteReleaseRecord, card?: ReleaseVerdictCard): ReleaseCard {
  // These columns are taken out because they are converted below; the rest pass through as stored.
  const { issues_json, affected_prefixes_json, freeze_active, verdict, ...own } = release;
  // With a card its verdict counts even when null, so an old stored verdict doesn't show through,
  // whereas a missing signing time does fall back to the stored one. The flag freeze_active is
  // what was stored, while frozen tells whether the freeze holds, judged without a card by today's
  // date on this computer.
  return {
    ...own,
    issues: textsIn(parseJson(issues_json)),
    affected_prefixes: textsIn(parseJson(affected_prefixes_json)),
    freeze_active: freeze_active !== 0,
    frozen: card?.freezeActive ?? freezeHolds(release, dayIn(computerTimeZone(), new Date())),
    verdict: card ? card.verdict : verdict,
    verdict_signed_at: card?.signedAt ?? release.verdict_signed_at,
    metrics: card ? metricsOf(card) : null,
    provenance: {
      source: 'gsc.db + site_releases',
      observedAt: release.post_crawl_read_date ?? release.release_date,
      note: card?.summary ?? 'Equal-window lag-aware GSC comparison',
    },
  };
}

function metricsOf(card: ReleaseVerdictCard): ReadBackMetrics {
  const { preStart, preEnd, postStart, postEnd } = card;
  // Both ends are needed: 2026-11-17 with 2026-11-30 gives "2026-11-17 → 2026-11-30", while a
  // single date still shows the waiting text.
  return {
    ...card,
    preWindow: preStart && preEnd ? `${preStart} → ${preEnd}` : 'Pending window',
    postWindow: postStart && postEnd ? `${postStart} → ${postEnd}` : 'Waiting GSC lag',
    prePosition: card.preAvgPosition,
    postPosition: card.postAvgPosition,
    methodSummary: card.method?.summary ?? null,
  };
}
