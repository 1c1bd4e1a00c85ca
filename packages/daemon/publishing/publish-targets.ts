import {
  deletePublishTargetDetails,
  getPublishTargetDetails,
  savePublishTargetDetails,
} from '#engine/storage/workspace/publish-target-details.ts';
import {
  assertNoSecretKeysInConfig,
  deletePublishTarget,
  getPublishTargetByName,
  listPublishTargets,
  type PublishTargetRow,
  upsertPublishTarget,
} from '#engine/storage/workspace/publish-targets.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { PublishTargetDto } from '#shared/daemon-registry/report-publication.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { plural } from '#shared/plain-number.ts';
import {
  PUBLISH_SECRET_SCHEMAS,
  type PublishPlace,
  publishPlaceSchema,
} from '#shared/reports/publish-targets.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { inTurn } from './in-turn.ts';
import { placeKey } from './place-key.ts';
import { standingReports } from './publication-records.ts';
import { requireTarget, type StoredTarget, storedTarget } from './stored-target.ts';
import { forgetLeftPlace, secretName } from './target-secrets.ts';

type TargetInput = DaemonInput<'publishTargets.save'>;

export function listTargets(service: ServiceContext): Promise<PublishTargetDto[]> {
  return Promise.all(listPublishTargets(service.stores.workspace).map((row) => toDto(service, row)));
}

/** Changes the target of that id or name, or adds one. What is public already stays where it is. */
export function savePublishTarget(service: ServiceContext, input: TargetInput): Promise<PublishTargetDto> {
  return inTurn(async () => {
    const { workspace } = service.stores;
    const place = checkedPlace(input);
    const secret = input.secret ? checkedSecret(input.kind, input.secret) : null;
    if (input.siteUid !== undefined) requireSite(workspace, { siteUid: input.siteUid });
    const before = targetToChange(service, input);
    const id = before?.row.id ?? `pub_${uuidv7()}`;
    const hasSecret = await keepSecret(service, id, place, secret, before);
    const row = joinWrites(workspace.db, () => {
      const saved = upsertPublishTarget(workspace, {
        id,
        name: input.name,
        kind: place.kind,
        config: place.settings,
      });
      const siteUid = input.siteUid ?? before?.siteUid ?? null;
      savePublishTargetDetails(workspace, id, { siteUid, hasSecret });
      return saved;
    });
    if (before?.place) await forgetLeftPlace(service, id, before.place);
    return toDto(service, row);
  });
}

/** Answers whether there was one. A target that still shows reports stays, since it takes them down. */
export function removePublishTarget(service: ServiceContext, id: string): Promise<boolean> {
  return inTurn(async () => {
    const { stores, secrets } = service;
    const { workspace } = stores;
    const { row, place, hasSecret } = requireTarget(workspace, id);
    assertNothingPublic(service, row);
    if (place && hasSecret) await secrets.remove(secretName(id, place));
    return joinWrites(workspace.db, () => {
      deletePublishTargetDetails(workspace, id);
      return deletePublishTarget(workspace, id);
    });
  });
}

/** For the removal of a site. Its targets go with its rows; here their secrets do. Answers how many there were. */
export function deleteSecretsOfSite(
  { stores: { workspace }, secrets }: ServiceContext,
  siteUid: string,
): Promise<number> {
  return inTurn(async () => {
    const removed: boolean[] = [];
    for (const row of listPublishTargets(workspace)) {
      const target = storedTarget(workspace, row);
      if (target.siteUid !== siteUid || !target.hasSecret || !target.place) continue;
      removed.push(await secrets.remove(secretName(row.id, target.place)));
    }
    // Where reports were left behind, their place may have had a secret of its own.
    for (const { publication } of standingReports(workspace, siteUid)) {
      const name = secretName(publication.targetId, publication.place);
      removed.push(await secrets.remove(name).catch(() => false));
    }
    return removed.filter(Boolean).length;
  });
}

async function toDto(service: ServiceContext, row: PublishTargetRow): Promise<PublishTargetDto> {
  const { enabled: _always, ...told } = row;
  const { siteUid } = getPublishTargetDetails(service.stores.workspace, row.id);
  return { ...told, siteUid, hasSecret: await hasSecret(service, row) };
}

/** A restored workspace may lack what its keyring held. One that can't be asked now is believed to have it still. */
async function hasSecret({ stores, secrets }: ServiceContext, row: PublishTargetRow): Promise<boolean> {
  const { hasSecret: wasGiven, place } = storedTarget(stores.workspace, row);
  if (!wasGiven || !place) return false;
  return secrets.read(secretName(row.id, place)).then(
    (secret) => secret !== null,
    () => true,
  );
}

function checkedPlace({ kind, config }: TargetInput): PublishPlace {
  assertNoSecretKeysInConfig(config);
  const { data, error } = publishPlaceSchema.safeParse({ kind, settings: config });
  if (data) return data;
  const issue = error.issues[0]!;
  if (issue.code !== 'unrecognized_keys') throw refusal(issue.message, issue.path.slice(1).join('.'));
  const [key] = issue.keys;
  throw refusal(`The settings of such a publish target have no “${key}”. Nothing was saved.`, key!);
}

/** The secret in the form in which it is kept. A refusal never quotes it. */
function checkedSecret(kind: TargetInput['kind'], secret: string): string {
  const { data, error } = PUBLISH_SECRET_SCHEMAS[kind].safeParse(parseJson(secret));
  if (data) return JSON.stringify(data);
  const issue = error.issues[0]!;
  const isOfForm = issue.code !== 'unrecognized_keys' && issue.path.length > 0;
  throw refusal(isOfForm ? issue.message : 'This is not the secret of such a publish target.', 'secret');
}

function refusal(message: string, field: string): AppError {
  return new AppError('invalid_input', message, { field });
}

/** Null for a new one. */
function targetToChange({ stores }: Stored, { id, name, siteUid }: TargetInput): StoredTarget | null {
  const { workspace } = stores;
  const named = id ? null : getPublishTargetByName(workspace, name);
  const target = id ? requireTarget(workspace, id) : named && storedTarget(workspace, named);
  const isOfAnother = siteUid !== undefined && target?.siteUid && target.siteUid !== siteUid;
  if (!isOfAnother) return target;
  // Nobody means another client's by the name alone.
  if (named) {
    throw new AppError(
      'conflict',
      'A publish target with that name already exists.',
      { reason: 'target_of_another_site' },
      'Choose a different name, or edit the existing target.',
    );
  }
  assertNothingPublic({ stores }, target.row);
  return target;
}

/** Sees to it that the keyring has the secret for a place, where there is one. Answers whether it does. */
async function keepSecret(
  { secrets }: ServiceContext,
  id: string,
  place: PublishPlace,
  secret: string | null,
  before: StoredTarget | null,
): Promise<boolean> {
  if (secret !== null) {
    await secrets.save(secretName(id, place), secret);
    return true;
  }
  if (!before?.place || !before.hasSecret || before.place.kind !== place.kind) return false;
  if (placeKey(before.place) === placeKey(place)) return true;
  const saved = await secrets.read(secretName(id, before.place));
  if (saved !== null) await secrets.save(secretName(id, place), saved);
  return saved !== null;
}

function assertNothingPublic({ stores }: Stored, { id, name }: PublishTargetRow): void {
  const standing = standingReports(stores.workspace).filter(({ publication }) => publication.targetId === id);
  if (standing.length === 0) return;
  throw new AppError(
    'conflict',
    `“${name}” still holds ${plural(standing.length, 'live report link')}. Unpublish those reports first.`,
    { reason: 'live_links', links: standing.length },
  );
}
