import { countryToBuyOf } from '#dfs/keyword-metrics.ts';
import { getKeywordMetricsForSite } from '#engine/storage/spend/keyword-metrics.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { listTrackedTargets } from '#engine/storage/workspace/tracked-targets.ts';
import { normalizeDomain, normalizeKeyword } from '#shared/canonical-text.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { PaidRunPayload } from '#shared/daemon-registry/paid-preview.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { validateGridArea } from '#shared/validate-grid-area.ts';
import { gridLocation } from '../../local-maps/grid-location.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { requireLocation } from '../../sites/require-location.ts';

/** A map grid can also lie around another place of the business than its first. */
type Asked = DaemonInput<'runs.dfs'> & Pick<DaemonInput<'geoGrid.run'>, 'locationId'>;

/** The limits of DataForSEO for one request of keyword figures. */
const MOST_KEYWORDS = 700;
const LONGEST_KEYWORD = 80;
const MOST_WORDS = 10;
const LONGEST_QUERY = 700;
const MOST_QUERIES = 200;
const MOST_PROMPTS = 30;
const LONGEST_PROMPT = 300;
const MOST_SAMPLES = 5;
/** A run that only shows what one answer costs has no need of more. */
const MOST_PROOF_PROMPTS = 2;

/** Exactly what a run would send, worked out from the request and from what is stored of the site. */
export function dfsPayload({ stores }: Stored, site: SiteRow, asked: Asked): PaidRunPayload {
  switch (asked.action) {
    case 'serp':
      return searches(stores, site, asked);
    case 'maps_grid':
      return mapsGrid(stores, site, asked);
    case 'keywords':
      return keywordFigures(stores, site, asked);
    case 'llm_visibility':
      return answers(site, asked);
    case 'backlinks':
      return { kind: 'backlinks', target: normalizeDomain(site.domain) };
    case 'collect_pending':
    case 'user_data':
      throw new AppError('internal', `There is nothing to buy for "${asked.action}".`);
  }
}

type Stores = ServiceContext['stores'];

function searches({ workspace }: Stores, site: SiteRow, asked: Asked): PaidRunPayload {
  const tracked = listTrackedTargets(workspace, site.site_uid, 'serp_google');
  const named = texts(asked.queries);
  const queries = named
    ? named.map((keyword) => {
        const target = tracked.find(
          ({ query_text }) => normalizeKeyword(query_text) === normalizeKeyword(keyword),
        );
        return { keyword, target };
      })
    : tracked.map((target) => ({ keyword: target.query_text, target }));
  if (queries.length === 0) throw nothingTracked();
  if (queries.length > MOST_QUERIES) throw tooMany('queries', MOST_QUERIES);
  return {
    kind: 'serp',
    mode: asked.mode ?? 'queued',
    languageCode: asked.languageCode || site.language_code,
    loadAio: asked.loadAio ?? false,
    targetDomain: normalizeDomain(site.domain) || null,
    queries: queries.map(({ keyword, target }) => {
      if (keyword.length > LONGEST_QUERY) throw tooLong(keyword);
      const ownCode = asked.locationCode ? null : target?.location_code;
      return {
        keyword,
        locationCode: asked.locationCode || ownCode || site.default_location_code,
        locationName: (ownCode && target?.location_name) || null,
        label: target?.label || null,
        // One that is tracked elsewhere is another check.
        targetId: target && !asked.locationCode ? target.id : null,
      };
    }),
  };
}

function mapsGrid({ workspace }: Stores, site: SiteRow, asked: Asked): PaidRunPayload {
  const keyword = texts(asked.queries)?.[0];
  if (!keyword) {
    throw new AppError('invalid_input', 'Name the search query to run the map grid for.', {
      field: 'queries',
    });
  }
  if (keyword.length > LONGEST_QUERY) throw tooLong(keyword);
  const place = asked.locationId
    ? requireLocation(workspace, site.site_uid, asked.locationId)
    : gridLocation(listSiteLocations(workspace, site.site_uid, true));
  const centerLat = asked.centerLat ?? place?.center_lat ?? null;
  const centerLng = asked.centerLng ?? place?.center_lng ?? null;
  if (centerLat === null || centerLng === null) {
    throw new AppError(
      'invalid_input',
      'The site has no place with coordinates, around which a map grid could lie.',
      { field: 'centerLat' },
      "Add the business's location in the site's settings.",
    );
  }
  const radiusKm = asked.radiusKm ?? place?.grid_radius_km ?? 10;
  const problem = validateGridArea(centerLat, centerLng, radiusKm);
  if (problem) throw new AppError('invalid_input', problem.text, { field: problem.field });
  return {
    kind: 'maps_grid',
    mode: asked.mode ?? 'queued',
    keyword,
    languageCode: asked.languageCode || site.language_code,
    centerLat,
    centerLng,
    gridSize: asked.gridSize ?? (place?.grid_size === 5 ? 5 : 7),
    radiusKm,
    locationId: place?.id ?? null,
    targetCid: place?.gbp_cid || null,
    targetPlaceId: place?.gbp_place_id || null,
    targetDomain: normalizeDomain(site.domain) || null,
    isSabHiddenAddress: place?.is_sab_hidden_address === 1,
  };
}

function answers(site: SiteRow, asked: Asked): PaidRunPayload {
  const { isCostProofRun = false, samples = isCostProofRun ? 1 : 3 } = asked;
  const prompts = texts(asked.queries);
  if (!prompts) {
    throw new AppError('invalid_input', 'Name at least one question to ask the assistants.', {
      field: 'queries',
    });
  }
  if (prompts.length > MOST_PROMPTS) throw tooMany('questions', MOST_PROMPTS);
  const tooLongOne = prompts.find((prompt) => prompt.length > LONGEST_PROMPT);
  if (tooLongOne) throw tooLong(tooLongOne);
  if (isCostProofRun && prompts.length > MOST_PROOF_PROMPTS) {
    throw new AppError('invalid_input', `A cost check asks at most ${MOST_PROOF_PROMPTS} questions.`, {
      field: 'queries',
    });
  }
  if (samples > MOST_SAMPLES) throw tooMany('samples of a question', MOST_SAMPLES);
  return {
    kind: 'llm_visibility',
    prompts,
    engines: asked.engines?.length ? [...new Set(asked.engines)] : ['chatgpt', 'gemini'],
    samples,
    locationCode: asked.locationCode || site.default_location_code,
    languageCode: asked.languageCode || site.language_code,
    forceWebSearch: asked.forceWebSearch ?? true,
    isCostProofRun,
    submitOnly: true,
  };
}

/** Figures that are known and still hold aren't bought again. */
function keywordFigures(stores: Stores, site: SiteRow, asked: Asked): PaidRunPayload {
  const { unknown: keywords, known: _known, ...market } = keywordsAsked(stores, site, asked);
  if (keywords.length > MOST_KEYWORDS) throw tooMany('keywords', MOST_KEYWORDS);
  return { kind: 'keywords', keywords, ...market };
}

/** The keywords whose figures a site asks for, and which of them somebody has bought already. */
export function keywordsAsked({ workspace, dfs }: Stores, site: SiteRow, asked: Asked) {
  const named =
    texts(asked.keywords ?? asked.queries) ??
    listTrackedTargets(workspace, site.site_uid)
      .filter(({ kind }) => kind === 'serp_google' || kind === 'maps_grid')
      .map(({ query_text }) => query_text);
  if (named.length === 0) throw nothingTracked();
  const wanted = [...new Set(named.map(normalizeKeyword))];
  const unfit = wanted.find((text) => text.length > LONGEST_KEYWORD || text.split(' ').length > MOST_WORDS);
  if (unfit) throw tooLong(unfit);
  const locationCode = countryToBuyOf(asked.locationCode || site.default_location_code);
  const languageCode = asked.languageCode || site.language_code;
  const { byKeyword } = getKeywordMetricsForSite(dfs, site.site_uid, locationCode, languageCode);
  const now = isoUtcNow(dfs.nowFn());
  const { true: known = [], false: unknown = [] } = Object.groupBy(wanted, (keyword) =>
    (byKeyword.get(keyword)?.expires_at ?? '') > now ? 'true' : 'false',
  );
  return { known, unknown, locationCode, languageCode };
}

/** Each text once, without blanks around it; null when none was named. */
function texts(named: readonly string[] | undefined): string[] | null {
  const byKeyword = new Map(
    (named ?? []).map((text) => [normalizeKeyword(text), text.trim().replace(/\s+/g, ' ')]),
  );
  byKeyword.delete('');
  return byKeyword.size > 0 ? [...byKeyword.values()] : null;
}

function nothingTracked(): AppError {
  return new AppError(
    'invalid_input',
    'The site tracks no search query, so there is nothing to check.',
    { field: 'queries' },
    "Add tracked queries in the site's settings, or name the queries to check.",
  );
}

function tooMany(field: string, most: number): AppError {
  return new AppError('invalid_input', `One run checks at most ${most} ${field}.`, { field });
}

function tooLong(text: string): AppError {
  return new AppError('invalid_input', 'DataForSEO takes no search text as long as this one.', {
    text: text.slice(0, 100),
  });
}
