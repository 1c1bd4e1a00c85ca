/*
 * Reads the old portfolio's folder: the site list from JSON, and releases, search history, charges
 * and keyword figures from CSV. Required values are checked on the way in, and the planner
 * converts them without checking again. A missing site list or an unusable Google map stops the
 * import with an AppError, while a bad site, a bad line or an oversized file only adds a sentence
 * to the shared warnings. Reading the same thing twice would add its warnings twice.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, isAbsolute, join } from 'node:path';
import { z } from 'zod';
import { readTextIfPresent } from '#engine/storage/read-text.ts';
import { canonicalSlug } from '#engine/storage/workspace/sites.ts';
import { isIsoDate } from '#shared/calendar-day.ts';
import { parseCsv } from '#shared/csv.ts';
import { clientGroupSchema } from '#shared/daemon-registry/primitives.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { plural } from '#shared/plain-number.ts';

/**
 * The key may be absent, but a blank value fails the check, and the whole record with it.
 */
const text = z.string().trim().min(1).optional();
const texts = z.array(z.string().trim().min(1)).default([]);

/**
 * The short name becomes part of folder paths below; its pattern admits no slash and no dot at the
 * start, and 80 characters at most. Either a domain or a url must be there, which later code
 * relies on when it falls back from one to the other.
 */
const oldSiteSchema = z
  .object({
    slug: z.string().regex(/^[\p{L}\p{N}][\p{L}\p{N}\p{M}._-]{0,79}$/u),
    name: text,
    domain: text,
    url: text,
    group: clientGroupSchema.optional(),
    tags: z.array(z.string()).optional(),
    appStoreId: text,
    businessProfile: z.boolean().optional(),
    searchQueries: texts,
    mapsQueries: texts,
    searchConsole: text,
    ga4: text,
    bing: text,
    sitemapUrl: text,
    country: text,
    timeZone: text,
    monthlyBudgetUsd: z.number().nonnegative().optional(),
    codeFolder: z.string().trim().refine(isAbsolute).optional(),
  })
  .refine(({ domain, url }) => domain ?? url);
const googleMapSchema = z.record(z.string(), z.object({ searchConsole: text, ga4: text }));

export type OldSite = z.infer<typeof oldSiteSchema>;

export interface HistoryFile {
  content: Buffer;
  days: { date: string; clicks: number; impressions: number; position: number | null }[];
}

export interface OldRelease {
  date: string;
  label: string;
  commit: string | null;
  pages: string[];
  notes: string | null;
}

export type Row = Readonly<Record<string, string>>;

const LARGEST_BYTES = 64 * 1024 * 1024;

/** The folder that the earlier scripts kept a portfolio in. The README beside this file tells how it is laid out. */
export class OldPortfolio {
  readonly #root: string;
  /** What could not be read, in sentences. The rest is imported all the same. */
  readonly warnings: string[] = [];

  constructor(root: string) {
    this.#root = root;
  }

  readSites(googleConfigPath: string | undefined): OldSite[] {
    const list = this.#json(join(this.#root, 'sites.json'));
    if (!Array.isArray(list)) {
      throw new AppError(
        'invalid_input',
        'That folder has no list of sites: its sites.json is missing or is not a list.',
        { field: 'seoRoot' },
        'Choose the folder that the earlier scripts kept the portfolio in.',
      );
    }
    const google = googleConfigPath ? this.#googleMap(googleConfigPath) : {};
    const seen = new Set<string>();
    return list.flatMap((record, index) => {
      const { data: site } = oldSiteSchema.safeParse(record);
      // The name comes from the raw record, so that even one that failed the schema can be named
      // in the warning. A third record that fails and has no name is called Site 3.
      const { name = site?.slug ?? `Site ${index + 1}` } = (record ?? {}) as { name?: unknown };
      // Short names are compared in their canonical form, and the first site to use one keeps it.
      if (!site || seen.has(canonicalSlug(site.slug))) {
        this.warnings.push(
          `${name} was left out: ${site ? 'another site has its short name' : 'its short name, address or settings cannot be read'}.`,
        );
        return [];
      }
      seen.add(canonicalSlug(site.slug));
      // The Google map is spread last, so a property given there replaces the one in sites.json. A
      // site that the map lacks keeps its own.
      return [{ ...site, ...google[site.slug] }];
    });
  }

  readReleases(slug: string): OldRelease[] {
    // Date and label are required because the planner tells releases apart by these two.
    return this.#rows(`sites/${slug}/releases.csv`, ({ date, label }) => isIsoDate(date) && label).map(
      ({ date, label, commit, pages, notes }) => ({
        date: date!,
        label: label!,
        commit: commit || null,
        pages: pages?.split(/\s+/).filter(Boolean) ?? [],
        notes: notes || null,
      }),
    );
  }

  readHistory(slug: string): HistoryFile[] {
    const folder = `sites/${slug}/history`;
    // A position isn't required: a day without one is kept, with null in its place.
    const isDay = ({ date, clicks, impressions }: Row) =>
      isIsoDate(date) && isCount(clicks) && isCount(impressions);
    return this.#names(folder).flatMap((name) => {
      const path = `${folder}/${name}`;
      const content = this.#read(path);
      if (!content) return [];
      // The bytes just read are passed on, so the figures come from the same content that is later
      // hashed and kept as evidence.
      const days = this.#rows(path, isDay, content).map(({ date, clicks, impressions, position }) => ({
        date: date!,
        clicks: Number(clicks),
        impressions: Number(impressions),
        position: amount(position),
      }));
      return [{ content, days }];
    });
  }

  readSpend(): Row[] {
    // planCharges makes a date of the time and micros of the cost without another check, so lines
    // where either would fail have to go here. A cost of 0 stays in.
    return this.#rows(
      'dataforseo/spend.csv',
      ({ time = '', cost_usd }) => !Number.isNaN(Date.parse(time)) && amount(cost_usd) !== null,
    );
  }

  readKeywords(): Row[] {
    return this.#rows(
      'dataforseo/keywords.csv',
      ({ keyword, location, date }) => keyword && isCount(location) && isIsoDate(date),
    );
  }

  #json(path: string): unknown {
    const content = readTextIfPresent(path);
    // Some editors begin a file with a mark that is no part of it.
    return content === null ? undefined : parseJson(content.replace(/^\uFEFF/, ''));
  }

  #googleMap(path: string): z.infer<typeof googleMapSchema> {
    const { data } = googleMapSchema.safeParse(this.#json(path));
    if (data) return data;
    throw new AppError('invalid_input', `${basename(path)} is not a map of Google properties.`, {
      field: 'googleConfigPath',
    });
  }

  #names(folder: string): string[] {
    const path = join(this.#root, folder);
    if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) return [];
    return readdirSync(path)
      .filter((name) => name.endsWith('.csv'))
      .sort();
  }

  #read(file: string): Buffer | null {
    const path = join(this.#root, file);
    // The size is looked up before reading, so an oversized file never gets into memory. Exactly
    // 64 MiB is still read. A missing file gives null without a warning.
    const stats = statSync(path, { throwIfNoEntry: false });
    if (!stats?.isFile()) return null;
    if (stats.size <= LARGEST_BYTES) return readFileSync(path);
    this.warnings.push(`${file} was left out: it is larger than 64 MiB.`);
    return null;
  }

  /** The rows that can be used. A missing file has none. */
  #rows(file: string, isUsable: (row: Row) => unknown, content = this.#read(file)): Row[] {
    // The first line names the columns, in any letter case. Under the columns site and task, a
    // line with one cell gets an empty text for task, and a third cell would be ignored.
    const [head = [], ...lines] = parseCsv(content?.toString() ?? '');
    const names = head.map((name) => name.toLowerCase());
    const rows = lines.map(
      (line): Row => Object.fromEntries(names.map((name, at) => [name, line[at] ?? ''])),
    );
    const usable = rows.filter(isUsable);
    const left = rows.length - usable.length;
    if (left > 0)
      this.warnings.push(
        `${plural(left, 'line')} of ${file} could not be read and ${left === 1 ? 'was' : 'were'} left out.`,
      );
    return usable;
  }
}

/** Null for what isn't an amount. */
export function amount(value: string | undefined): number | null {
  // Number would turn an empty text into 0, so that is ruled out first: an empty cell gives null,
  // while a written 0 stays 0. Negative and infinite values give null too.
  const number = value ? Number(value) : Number.NaN;
  return Number.isFinite(number) && number >= 0 ? number : null;
}

/**
 * Digits only, so a sign, a decimal point or an empty cell is refused. Numbers of fifteen digits
 * are still held exactly.
 */
function isCount(value: string | undefined): boolean {
  return /^\d{1,15}$/.test(value ?? '');
}
