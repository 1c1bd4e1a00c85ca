/*
 * Checks for many kinds of workspace record that saving keeps each given field in its own column,
 * and that saving again replaces the record as a whole. The table `SAVINGS` holds a save function
 * and sample inputs for each kind, and two parameterised tests run over it, each case with a new
 * store from `workspace`. `fieldsOf` turns a stored row back into the shape of the input so that
 * both can be compared directly. The clock stands still throughout a test, which lets rows from
 * separate saves be equal down to their timestamps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { recordAgentActivity } from './agent-activity.ts';
import { startCollectionRun } from './collection-runs.ts';
import { upsertCrawlFinding } from './crawl-findings.ts';
import { upsertDirectoryProfile } from './directory-profiles.ts';
import { upsertLeadReceipt, upsertLeadReceiptByExternalId } from './lead-receipts.ts';
import { upsertLocalProofItem } from './local-proof-items.ts';
import { recordPageContentHash } from './page-content-hashes.ts';
import { upsertPublishTarget } from './publish-targets.ts';
import { createRelease } from './releases.ts';
import { recordReportExport } from './report-exports.ts';
import { scheduleUrlInspection } from './scheduled-url-inspections.ts';
import { upsertSiteDecision } from './site-decisions.ts';
import { upsertSiteLocation } from './site-locations.ts';
import { upsertTrackedTarget } from './tracked-targets.ts';
import { upsertVerifiedFact } from './verified-facts.ts';
import { insertVisibilityObservation } from './visibility-observations.ts';
import { createWorkOrder } from './work-orders.ts';
import type { WorkspaceStore } from './workspace-store.ts';

/**
 * A week before the frozen clock, so a given time that was ignored in favour of the current one
 * shows up as a difference.
 */
const THEN = '2026-03-01T00:00:00Z';

beforeEach(() => {
  // Only `Date` is faked; timers and promises run as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-08T00:00:00Z') });
});
// Restores the real clock, so the frozen date does not reach beyond the test that set it.
afterEach(() => vi.useRealTimers());

/** A workspace with one of each record that others refer to. */
function workspace(): WorkspaceStore {
  // The site comes first because the records after it name it. The samples refer to these records
  // by 'place' and 'order', and by the number 1 for the run and the release, so a second run or
  // release created ahead of them would shift what those samples point to.
  const store = workspaceStore();
  siteIn(store, { site_uid: 'site' });
  upsertSiteLocation(store, { id: 'place', siteUid: 'site', label: '' });
  startCollectionRun(store, { siteUid: 'site', runKind: 'import' });
  createRelease(store, { siteUid: 'site', releaseDate: '', label: '' });
  createWorkOrder(store, { ...order, id: 'order' });
  return store;
}

/**
 * Serves both as the referenced Work Order and as the bare input of the 'Work Order' case.
 * `workspace` stands above it but reads it only when a test calls it, after the module has been
 * evaluated.
 */
const order = { siteUid: 'site', kind: 'new_content', title: 't', playbookSlug: 'p', briefMd: 'b' } as const;

/**
 * One row of the test table, with the input type of its save function erased so that different
 * kinds fit in one record.
 */
interface Saving {
  save: (store: WorkspaceStore, input: object) => object;
  /** What has to be given, and names the record. */
  bare: object;
  /**
   * Optional fields, and new values for those in `bare` that may change. Spread after `bare`, so
   * its values win.
   */
  more: object;
  /** Fields that a record already there keeps; null for records that are never replaced. */
  kept: string[] | null;
}

/**
 * `NoInfer` makes `Input` follow from the save function alone; the samples and the names in `kept`
 * are then checked against it, so a misspelt field fails to compile. `kept` has two distinct empty
 * forms: null leaves the kind out of the second test, while [] includes it with every field
 * replaceable.
 */
function saving<Input extends object>(
  save: (store: WorkspaceStore, input: Input) => object,
  bare: NoInfer<Input>,
  more: Partial<NoInfer<Input>>,
  kept: (keyof Input & string)[] | null = null,
): Saving {
  // The cast is sound because `bare` and `more` were checked against `Input` above, and the tests
  // pass only combinations of these two.
  return { save: (store, input) => save(store, input as Input), bare, more, kept };
}

/**
 * Values within a case mostly differ from one another, so two swapped columns are noticed: a place
 * has 'c' for `gbpCid` and 'd' for `gbpPlaceId`. Flags are set against their defaults where these
 * are known, as with `active: false` for a tracked target. A new field of an input belongs in
 * `more`, or neither test covers it.
 */
const SAVINGS: Record<string, Saving> = {
  place: saving(
    upsertSiteLocation,
    { id: 'x', siteUid: 'site', label: 'a' },
    {
      label: 'b',
      gbpCid: 'c',
      gbpPlaceId: 'd',
      gbpResourceName: 'e',
      gbpUtmCampaign: 'f',
      isSabHiddenAddress: true,
      centerLat: 1.5,
      centerLng: 2.5,
      gridSize: 5,
      gridRadiusKm: 3.5,
      serviceAreas: ['g'],
      active: false,
    },
    [],
  ),
  'tracked target': saving(
    upsertTrackedTarget,
    { targetKey: 'x', siteUid: 'site', kind: 'maps_pin', queryText: 'a' },
    {
      locationId: 'place',
      kind: 'maps_grid',
      queryText: 'b',
      locationCode: 1,
      locationName: 'c',
      locationCoordinate: 'd',
      gridRow: 2,
      gridCol: 3,
      label: 'e',
      loadAio: true,
      forceWebSearch: false,
      active: false,
    },
    [],
  ),
  release: saving(
    createRelease,
    { siteUid: 'site', releaseDate: 'a', label: 'b' },
    {
      commitSha: 'c',
      detectionSource: 'git_sync',
      issues: ['d'],
      affectedPrefixes: ['e'],
      postCrawlReadDate: 'f',
      freezeActive: true,
      notes: 'g',
    },
  ),
  page: saving(
    recordPageContentHash,
    { siteUid: 'site', pageUrl: 'x', observedAt: THEN, httpStatus: 1, rawHtmlSha256: 'a' },
    {
      httpStatus: 2,
      rawHtmlSha256: 'b',
      hydratedTextSha256: 'c',
      title: 'd',
      h1: 'e',
      canonicalUrl: 'f',
      wordCount: 3,
      subject: 'competitor',
      rawVisibleTextSha256: 'g',
      internalLinks: ['/h'],
    },
    [],
  ),
  fact: saving(
    upsertVerifiedFact,
    { siteUid: 'site', factKey: 'x', value: 'a', sourceKind: 'abr_lookup' },
    { value: ['b'], sourceKind: 'owner_confirmed', sourceRef: 'c', verifiedAt: THEN, expiresAt: 'd' },
    [],
  ),
  proof: saving(
    upsertLocalProofItem,
    { id: 'x', siteUid: 'site', locality: 'a', jobDate: 'b', summary: 'c' },
    {
      locality: 'd',
      jobDate: 'e',
      summary: 'f',
      postcode: 'g',
      serviceSlug: 'h',
      source: 'gbp_review',
      assetPath: 'i',
      reviewExcerpt: 'j',
    },
    [],
  ),
  enquiry: saving(
    upsertLeadReceipt,
    { id: 'x', siteUid: 'site' },
    {
      receivedAt: THEN,
      sourcePage: 'a',
      channel: 'manual',
      utmSource: 'b',
      utmCampaign: 'c',
      localityHint: 'd',
      leadReference: 'e',
      clientVerdict: 'won',
      jobValueCents: 1,
      currencyCode: 'NZD',
    },
    ['receivedAt'],
  ),
  'synced enquiry': saving(
    upsertLeadReceiptByExternalId,
    { siteUid: 'site', externalId: 'x' },
    {
      receivedAt: THEN,
      sourcePage: 'a',
      channel: 'manual',
      utmSource: 'b',
      utmCampaign: 'c',
      localityHint: 'd',
      leadReference: 'e',
      clientVerdict: 'won',
      verdictUpdatedAt: THEN,
      jobValueCents: 1,
      currencyCode: 'NZD',
      forwardOutcome: 'failed',
    },
  ),
  'Work Order': saving(createWorkOrder, order, {
    priorityScore: 1,
    targetUrls: ['a'],
    redirectRules: ['c'],
    factsSnapshot: { d: 1 },
    acceptanceChecks: ['e'],
    status: 'ready',
    releaseId: 1,
    scopeJson: '["f"]',
  }),
  sample: saving(
    insertVisibilityObservation,
    { siteUid: 'site', batchId: 'a', engine: 'claude', source: 'manual', prompt: 'b' },
    {
      sampleIndex: 2,
      locationCode: 3,
      mentioned: true,
      cited: false,
      matchedEntities: ['c'],
      citations: ['d'],
      competitors: ['e'],
      answerBlobSha256: 'f',
      taskId: 'g',
      observedAt: THEN,
    },
  ),
  finding: saving(
    upsertCrawlFinding,
    { id: 'x', siteUid: 'site', findingKind: 'a', pageUrl: 'b', severity: 'low', title: 'c', detail: 'd' },
    {
      findingKind: 'e',
      pageUrl: 'f',
      severity: 'high',
      title: 'g',
      detail: 'h',
      runId: 1,
      evidence: { i: 1 },
      detectedAt: THEN,
    },
    [],
  ),
  listing: saving(
    upsertDirectoryProfile,
    { siteUid: 'site', directoryName: 'x', profileUrl: 'a' },
    {
      profileUrl: 'b',
      httpStatus: 1,
      napMatch: true,
      rating: 4.5,
      reviewCount: 2,
      verifiedAt: THEN,
      notes: 'c',
    },
    [],
  ),
  decision: saving(
    upsertSiteDecision,
    { id: 'x', siteUid: 'site', category: 'a', title: 'b', rationale: 'c' },
    {
      category: 'd',
      title: 'e',
      rationale: 'f',
      status: 'rejected',
      metadata: { g: 1 },
      decidedAt: THEN,
    },
    ['decidedAt'],
  ),
  report: saving(
    recordReportExport,
    { siteUid: 'site', format: 'pdf', title: 'a' },
    {
      filePath: 'b',
      blobSha256: 'c',
      windowDays: 7,
      publishTarget: 'd',
      publishedUrl: 'e',
      metadata: { f: 1 },
    },
  ),
  'publish target': saving(
    upsertPublishTarget,
    { id: 'x', name: 'a', kind: 'sftp', config: {} },
    { name: 'b', kind: 's3_compatible', config: { c: 1 }, enabled: false },
    [],
  ),
  inspection: saving(
    scheduleUrlInspection,
    { siteUid: 'site', urls: ['a'] },
    { workOrderId: 'order', dueAt: THEN },
  ),
  activity: saving(
    recordAgentActivity,
    { actorId: 'a', eventKind: 'b', summary: 'c' },
    { siteUid: 'site', toolName: 'd', payload: { e: 1 } },
  ),
};

// `%s` takes the key of the table, so a failure names the kind of record.
test.each(Object.entries(SAVINGS))('%s: every field is kept under its own name', (_, saved) => {
  const full = { ...saved.bare, ...saved.more };
  // Comparing against all of `full` means that a field dropped by the save function fails here as
  // well.
  expect(fieldsOf(saved.save(workspace(), full), full)).toEqual(full);
});

// An empty `kept` is still truthy, so those kinds stay in; only null is filtered out.
test.each(Object.entries(SAVINGS).filter(([, { kept }]) => kept))(
  '%s: saved again, it takes every field anew, also those left out',
  (_, { save, bare, more, kept }) => {
    const store = workspace();
    // Holds the defaults for all fields left out, as the reference for the last step.
    const first = save(store, bare);
    // Fields in `kept` are taken out of the expectation, since the second save is given them but
    // must not apply them. For an enquiry this removes `receivedAt` and leaves the rest.
    const changed = Object.fromEntries(Object.entries(more).filter(([name]) => !kept!.includes(name)));
    expect(fieldsOf(save(store, { ...bare, ...more }), changed)).toEqual(changed);
    // The whole row has to be as at first, its id included. A place's label goes 'a', 'b', 'a',
    // and its `gridSize` of 5 gives way to the default again. A merging save would leave the 5
    // behind and fail.
    expect(save(store, bare)).toEqual(first);
  },
);

/** What a stored row holds of the fields that were given, as they were given. */
function fieldsOf(row: object, given: object): object {
  const columns = new Map<string, unknown>(Object.entries(row));
  return Object.fromEntries(
    Object.entries(given).map(([name, value]) => {
      // Turns a field name into its column name: `gbpPlaceId` becomes `gbp_place_id`.
      const column = name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
      // Without a column of that name, the value is expected as JSON under the name with `_json`
      // added: `targetUrls` is read from `target_urls_json`. `scopeJson` does have its own column,
      // `scope_json`, and so stays text. If neither column exists, parsing 'undefined' throws and
      // the test fails.
      if (!columns.has(column)) return [name, JSON.parse(String(columns.get(`${column}_json`)))];
      const stored = columns.get(column);
      // Flags are stored as 1 and 0, and are turned back into booleans only where the input had
      // one.
      return [name, typeof value === 'boolean' ? stored === 1 : stored];
    }),
  );
}
