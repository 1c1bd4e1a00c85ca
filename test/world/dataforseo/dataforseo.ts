import { DAY_MS } from '#shared/durations.ts';
import { sumOf } from '#shared/sum.ts';
import type { Internet } from '../internet/internet.ts';

/** One line in the provider's book: a task that it took on, and what it charged. */
export interface BookedTask {
  id: string;
  /** Whose login it was bought with. Nobody else is told of it. */
  login: string;
  tag: string;
  path: string;
  isLive: boolean;
  micros: number;
  postedAt: string;
  posted: Record<string, unknown>;
  /** How often it is still "in the queue" when asked for. */
  waits: number;
  isFetched: boolean;
}

export type Moment = 'received' | 'booked' | 'answered' | 'asked for a result' | 'asked for the account';

/** What goes wrong with the next paid request. */
export type Trouble =
  'lost before it arrived' | 'answer lost' | 'no money' | 'one task refused' | 'error without a word';

interface Page {
  datetime_from: string;
  datetime_to: string;
  limit: number;
  offset: number;
}

const API = 'api.dataforseo.com';
const SHORTEST_MONTH_MS = 28 * DAY_MS;

/**
 * DataForSEO as far as the service asks it, with a book of its own: what it took on, and what it charged for that.
 * Whatever the service believes can be held against it.
 */
export class StandInDataForSeo {
  login = 'owner@example.com:api-password';
  readonly book: BookedTask[] = [];
  /** The paths of all requests, oldest first. */
  readonly asked: string[] = [];
  /** For the next paid requests, one each. */
  readonly troubles: Trouble[] = [];
  /** How often a queued task is asked for in vain. */
  waits = 0;
  /** How many times its known prices it charges. */
  dearness = 1;
  /** Whether it tells at all which tasks it took on. */
  hasList = true;
  /** How far its clock is ahead of this computer's. */
  aheadMs = 0;
  /** By keyword, the items of its results page, which may differ from place to place. */
  readonly pages = new Map<string, object[] | ((posted: BookedTask['posted']) => object[])>();
  /** The keywords whose results don't come through when they are asked for. */
  readonly stuck = new Set<unknown>();
  /** The keywords whose searches fail after they were taken on. */
  readonly failing = new Set<unknown>();
  /** Called at each step, to end the service there. */
  at: (moment: Moment) => void | Promise<void> = () => {};

  constructor(internet: Internet) {
    internet.host(API, async (request) => {
      const answer = await this.#answer(request);
      if (answer.type !== 'error') answer.headers.set('date', new Date(this.#now).toUTCString());
      return answer;
    });
  }

  get #now(): number {
    return Date.now() + this.aheadMs;
  }

  get chargedMicros(): number {
    return sumOf(this.book, ({ micros }) => micros);
  }

  async #answer(request: Request): Promise<Response> {
    const path = new URL(request.url).pathname.replace('/v3/', '');
    this.asked.push(path);
    if (request.headers.get('authorization') !== `Basic ${btoa(this.login)}`) {
      return envelope([], 40100, 'You are not Authorized to Access this Resource.', 401);
    }
    if (path === 'appendix/user_data') {
      await this.at('asked for the account');
      return envelope([done([this.#account()])]);
    }
    if (path.endsWith('/tasks_ready')) return this.#ready(path.replace('tasks_ready', 'task_post'));
    if (path === 'ai_optimization/id_list') return envelope([], 40400, 'Not Found.', 404);
    if (path.endsWith('/id_list')) return this.#list(((await request.json()) as Page[])[0]!);
    if (path.includes('/task_get/')) await this.at('asked for a result');
    if (path.includes('/task_get/')) {
      const id = path.split('/').at(-1)!;
      const isStuck = this.book.some((task) => task.id === id && this.stuck.has(task.posted.keyword));
      return isStuck ? Response.error() : envelope([this.#get(id)]);
    }
    return this.#sell(path, (await request.json()) as Record<string, unknown>[]);
  }

  async #sell(path: string, posted: Record<string, unknown>[]): Promise<Response> {
    await this.at('received');
    const trouble = this.troubles.shift();
    if (trouble === 'lost before it arrived') return Response.error();
    if (trouble === 'no money') return envelope([], 40200, 'Payment Required.', 402);
    const isLive = !path.endsWith('/task_post');
    const tasks = posted.map((task, index) => {
      const tag = String(task.tag);
      if (trouble === 'one task refused' && index === 0) {
        const message = "Invalid Field: 'location_code'.";
        return {
          id: null,
          status_code: 40501,
          status_message: message,
          cost: 0,
          data: { tag },
          result: null,
        };
      }
      const booked = this.#bookIn(path, isLive, tag, task);
      const answered = isLive
        ? done(this.#resultOf(booked))
        : { status_code: 20100, status_message: 'Task Created.', result: null };
      return { ...answered, id: booked.id, cost: booked.micros / 1_000_000, data: { ...task } };
    });
    await this.at('booked');
    if (trouble === 'answer lost') return Response.error();
    if (trouble === 'error without a word') return new Response('<h1>Bad Gateway</h1>', { status: 502 });
    setTimeout(() => void this.at('answered'), 5);
    return envelope(tasks);
  }

  #bookIn(path: string, isLive: boolean, tag: string, posted: Record<string, unknown>): BookedTask {
    const booked = {
      ...{ tag, path, isLive, posted, login: this.login },
      // The seeded workspace holds tasks of an earlier day.
      id: `${Date.now().toString(16).padStart(12, '0')}-${this.book.length + 1}`,
      micros: priceOf(path, isLive, posted) * this.dearness,
      postedAt: `${new Date(this.#now).toISOString().slice(0, 19).replace('T', ' ')} +00:00`,
      waits: this.waits,
      isFetched: false,
    };
    this.book.push(booked);
    return booked;
  }

  #get(id: string): object {
    const task = this.book.find((booked) => booked.id === id && !booked.isLive);
    if (!task) return { id, status_code: 40401, status_message: 'Task Not Found.', cost: 0, result: null };
    if (task.login !== this.login) {
      return { id, status_code: 40001, status_message: 'Wrong Client.', cost: 0, result: null };
    }
    if (task.waits > 0) {
      task.waits -= 1;
      return { id, status_code: 40602, status_message: 'Task In Queue.', cost: 0, result: null };
    }
    if (this.failing.has(task.posted.keyword)) {
      return { id, status_code: 40101, status_message: 'Internal SE Error.', cost: 0, result: null };
    }
    this.#returnPart(task);
    task.isFetched = true;
    return { ...done(this.#resultOf(task)), id, data: task.posted };
  }

  /** What an AI Overview costs goes back when there was none. */
  #returnPart(task: BookedTask): void {
    const items = this.#itemsFor(task.posted) as { type: string }[];
    if (!items.some(({ type }) => type === 'ai_overview')) {
      task.micros = priceOf(task.path, task.isLive, { ...task.posted, load_async_ai_overview: false });
    }
  }

  #ready(path: string): Response {
    if (!this.hasList) return envelope([], 40400, 'Not Found.', 404);
    const ready = this.book.filter(
      (task) => task.path === path && task.login === this.login && !task.isFetched,
    );
    return envelope([done(ready.map(({ id, tag }) => ({ id, tag })))]);
  }

  #list({ datetime_from: from, datetime_to: to, limit, offset }: Page): Response {
    if (!this.hasList) return envelope([], 40400, 'Not Found.', 404);
    const isListed = Date.parse(to) <= this.#now && Date.parse(from) >= this.#now - SHORTEST_MONTH_MS;
    if (!isListed) {
      const message = "Invalid Field: 'datetime_to'.";
      return envelope([{ id: null, status_code: 40501, status_message: message, cost: 0, result: null }]);
    }
    const own = this.book.filter(
      ({ login, postedAt }) => login === this.login && postedAt >= from && postedAt <= to,
    );
    const listed = own.slice(offset, offset + limit).map((task) => ({
      id: task.id,
      datetime_posted: task.postedAt,
      status: 'ok',
      cost: task.micros / 1_000_000,
      metadata: task.posted,
    }));
    return envelope([done(listed)]);
  }

  #resultOf({ path, posted }: BookedTask): object[] {
    const datetime = `${new Date().toISOString().slice(0, 19).replace('T', ' ')} +00:00`;
    if (path.startsWith('dataforseo_labs')) {
      const keywords = (posted.keywords as string[]).filter((keyword) => !keyword.includes('unknown'));
      const items = keywords.map((keyword) => ({
        keyword,
        keyword_info: { search_volume: 2900, cpc: 14.2 },
        keyword_properties: { keyword_difficulty: 23 },
        search_intent_info: { main_intent: 'transactional' },
      }));
      return [{ items_count: items.length, items }];
    }
    if (path.startsWith('backlinks')) return [{ rank: 120, backlinks: 340, referring_domains: 41 }];
    if (path.startsWith('ai_optimization')) {
      const sources = [{ url: 'https://www.tidewell.example/?utm_source=chatgpt.com' }];
      const markdown = 'Some people recommend **Tidewell**.';
      return [{ keyword: posted.keyword, datetime, markdown, sources, brand_entities: [{ title: 'Rival' }] }];
    }
    return [{ keyword: posted.keyword, datetime, items: this.#itemsFor(posted) }];
  }

  #itemsFor(posted: BookedTask['posted']): object[] {
    const page = this.pages.get(String(posted.keyword)) ?? [];
    return typeof page === 'function' ? page(posted) : page;
  }

  #account(): object {
    const each = (cost: number) => [{ cost_type: 'per_request', cost: cost * this.dearness }];
    return {
      login: this.login.split(':')[0],
      money: { total: 100, balance: 74.93 },
      price: {
        serp: {
          task_post: { priority_normal: each(0.0006) },
          live: { advanced: { priority_normal: each(0.002) } },
        },
      },
    };
  }
}

function priceOf(path: string, isLive: boolean, posted: Record<string, unknown>): number {
  if (path.startsWith('ai_optimization')) return 1_200;
  if (path.startsWith('backlinks')) return 24_036;
  if (path.startsWith('dataforseo_labs')) {
    const keywords = posted.keywords as string[];
    return 12_000 + 120 * keywords.filter((keyword) => !keyword.includes('unknown')).length;
  }
  return (isLive ? 2_000 : 600) * (posted.load_async_ai_overview ? 2 : 1);
}

function done(result: object[]): object {
  return { id: 'free', status_code: 20000, status_message: 'Ok.', cost: 0, result };
}

function envelope(tasks: object[], code = 20000, message = 'Ok.', status = 200): Response {
  return Response.json({ status_code: code, status_message: message, tasks }, { status });
}
