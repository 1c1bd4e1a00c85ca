import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PlaybookSummary } from '#shared/playbook-summary.ts';
import { readFrontMatter } from './front-matter.ts';

export interface Playbook {
  summary: PlaybookSummary;
  /** The whole file, front matter included. */
  baseMarkdown: string;
}

const SLUG_PATTERN = /^[a-z0-9-]+$/;

/** The playbooks that came with the application. It reads them afresh each time, since an update may replace them. */
export class PlaybookRepository {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** The common one first. Files that are no playbooks are left out. */
  list(): PlaybookSummary[] {
    return this.#fileNames()
      .filter((name) => name.endsWith('.md'))
      .map((name) => this.get(name.slice(0, -'.md'.length))?.summary)
      .filter((summary) => summary !== undefined)
      .sort(
        (a, b) => Number(b.slug === 'common') - Number(a.slug === 'common') || a.slug.localeCompare(b.slug),
      );
  }

  get(slug: string): Playbook | null {
    if (!SLUG_PATTERN.test(slug)) return null;
    try {
      const baseMarkdown = readFileSync(join(this.#folder, `${slug}.md`), 'utf8');
      return { summary: summarise(slug, baseMarkdown), baseMarkdown };
    } catch {
      return null;
    }
  }

  #fileNames(): string[] {
    try {
      return readdirSync(this.#folder);
    } catch {
      return [];
    }
  }
}

function summarise(fileSlug: string, markdown: string): PlaybookSummary {
  const { slug, title, version, kind, scope } = readFrontMatter(markdown);
  return {
    slug: slug || fileSlug,
    title: title || fileSlug,
    version: version || '1.0.0',
    kind: kind || scope || 'general',
    lineCount: markdown.split('\n').length,
  };
}
