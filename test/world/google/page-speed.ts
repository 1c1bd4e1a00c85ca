import { refusals } from './refusals.ts';

/** What Google measured of a page: once in its laboratory, and among the page's visitors where there are enough. */
export interface PageSpeedResult {
  /** From 0 to 1, or null when the run came to nothing. */
  score?: number | null;
  lcpMs?: number;
  cls?: number;
  blockingMs?: number;
}

/** The 75th of 100 visitors, over 28 days. */
export interface VisitorExperience {
  lcpMs: number;
  inpMs: number;
  cls: number;
}

export class PageSpeed {
  apiKey = 'AIzaSyStandInPageSpeedKey0123456789abcd';
  /** By address. One that isn't here can't be loaded. */
  readonly pages = new Map<string, PageSpeedResult>();
  /** By origin or address. Of others there are too few visitors, as with most small businesses. */
  readonly visitors = new Map<string, VisitorExperience>();

  run(query: URLSearchParams, key: string | null): Response {
    const url = query.get('url') ?? '';
    const refusal = this.#refusalFor(key);
    if (refusal) return refusal;
    const page = this.pages.get(url);
    if (!page) return refusals.pageFailed();
    const { score = 0.83, lcpMs = 2950.4, cls = 0.02, blockingMs = 140 } = page;
    const fetchTime = new Date().toISOString();
    return Response.json({
      captchaResult: 'CAPTCHA_NOT_NEEDED',
      kind: 'pagespeedonline#result',
      id: url,
      loadingExperience: { initial_url: url },
      lighthouseResult: {
        requestedUrl: url,
        finalUrl: url,
        lighthouseVersion: '12.6.0',
        fetchTime,
        categories: { performance: { id: 'performance', score } },
        audits: {
          'largest-contentful-paint': { numericValue: lcpMs },
          'cumulative-layout-shift': { numericValue: cls },
          'total-blocking-time': { numericValue: blockingMs },
        },
      },
      analysisUTCTimestamp: fetchTime,
    });
  }

  visitorRecord(asked: { origin?: string; url?: string }, key: string | null): Response {
    const refusal = this.#refusalFor(key);
    if (refusal) return refusal;
    const experience = this.visitors.get(asked.url ?? asked.origin ?? '');
    if (!experience) return refusals.notFound('chrome ux report data not found');
    const { lcpMs, inpMs, cls } = experience;
    return Response.json({
      record: {
        key: asked,
        metrics: {
          largest_contentful_paint: { percentiles: { p75: lcpMs } },
          interaction_to_next_paint: { percentiles: { p75: inpMs } },
          cumulative_layout_shift: { percentiles: { p75: cls.toFixed(2) } },
        },
        collectionPeriod: {
          firstDate: { year: 2026, month: 11, day: 8 },
          lastDate: { year: 2026, month: 12, day: 5 },
        },
      },
    });
  }

  #refusalFor(key: string | null): Response | null {
    if (key === null) return refusals.noAllowance();
    return key === this.apiKey ? null : refusals.badKey();
  }
}
