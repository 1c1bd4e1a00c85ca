/**
 * Picks from a call's input the few fields that say what it was about, for the activity log. The
 * list works as an allowlist: a field that is not named here is left out, so a new input field
 * stays unlogged until it is added. The values that pass are shortened, so that one call cannot
 * fill the log.
 */
const SUBJECT_FIELDS = [
  'id',
  'ledgerId',
  'jobId',
  'profileId',
  'releaseId',
  'proposalKey',
  'reportId',
  'targetId',
  'exportId',
  'workOrderId',
  'workOrderIds',
  'playbookSlug',
  'action',
  'mode',
  'direction',
  'kind',
  'category',
  'title',
  'label',
  'name',
  'status',
  'verdict',
  'factKey',
  'sourceKind',
  'locality',
  'region',
  'year',
  'month',
  'provider',
  'theme',
  'path',
  'sha256',
  'metricKey',
  'queryText',
  'queries',
  'sql',
  'dryRun',
] as const;

/** What a call was about. Nothing else of its input is kept, since that can hold secrets and customers' words. */
export function subjectOf(input: unknown): Record<string, unknown> | undefined {
  const fields = (input ?? {}) as Record<string, unknown>;
  const told = SUBJECT_FIELDS.filter((name) => fields[name] !== undefined);
  // Undefined rather than an empty object, so that the field drops out when the log entry is
  // turned into JSON.
  return told.length === 0 ? undefined : Object.fromEntries(told.map((name) => [name, short(fields[name])]));
}

function short(value: unknown): unknown {
  // Of twelve ids the first ten stay, each shortened by the same rules. An object, also one within
  // a list, becomes "…", so its fields never get through.
  if (Array.isArray(value)) return value.slice(0, 10).map(short);
  if (typeof value === 'string') return value.slice(0, 500);
  return value !== null && typeof value === 'object' ? '…' : value;
}
