import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { AppError } from '#shared/errors/app-error.ts';
import { exchange, readBody } from './exchange.ts';
import { type FindRoute, findPublicRoute, type Route } from './find-route.ts';
import { HttpFailure, toHttpFailure } from './http-failure.ts';
import { type ServedCertificate, servedCertificate } from './served-certificate.ts';

export interface HttpRequest {
  url: string | URL;
  /** GET when left out. Only GET and HEAD follow redirects: nothing that was sent goes on to anybody else. */
  method?: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  headers?: Readonly<Record<string, string>>;
  body?: string | Uint8Array;
  /** For one try with all its redirects, to the end of the answer. 30 seconds when left out. */
  timeoutMs?: number;
  /** The most that the unpacked answer may have. 10 MB when left out. */
  maxBytes?: number;
  /** A longer answer is refused when left out, and with "cut" ends there. */
  tooLong?: 'refuse' | 'cut';
  /** 5 when left out. With 0 the redirect itself is the answer. */
  maxRedirects?: number;
  /** Where redirects may lead. One that leads elsewhere is itself the answer. */
  mayFollow?: ((address: string) => boolean) | undefined;
  /** 1 when left out. More only for what may safely arrive twice: an answer can get lost after the work was done. */
  tries?: number;
  /** Which answers are worth another try. 502, 503 and 504 when left out. */
  isTrouble?: (answer: HttpAnswer) => boolean;
  signal?: AbortSignal | undefined;
}

export interface HttpAnswer {
  status: number;
  headers: Headers;
  /** After decompression. */
  body: Buffer;
  /** The body goes on after what was asked for. */
  isCut: boolean;
  /** Where the answer came from, after all redirects. */
  url: string;
  redirects: Redirect[];
}

type Answered = Omit<HttpAnswer, 'url' | 'redirects'>;

export interface Redirect {
  url: string;
  status: number;
}

export interface HttpClientOptions {
  /** Finds hosts on the public internet when left out. Tests have theirs on this computer. */
  findRoute?: FindRoute;
  /** The pause before the second try. It doubles with each. */
  firstPauseMs?: number;
}

const TIMEOUT_MS = 30_000;
const MAX_BYTES = 10_000_000;
const MAX_REDIRECTS = 5;
/** A page in which this could be read is no UTF-16, whatever it says. */
const CHARSET_OF_PAGE = /<meta\s[^>]*charset\s*=\s*["']?(?!utf-16)([\w-]+)/i;
const REDIRECTS = [301, 302, 303, 307, 308];
/** All that a redirect passes on of what came with the request. */
const HARMLESS_HEADERS = ['accept', 'accept-language', 'user-agent'];
/** Whoever asks for more than this is better served by a job that comes back later. */
const LONGEST_PAUSE_MS = 10_000;

/**
 * The one way out to the internet. It reaches public addresses only, however they are written and wherever a
 * redirect leads, and no answer can hold it up or fill the memory.
 */
export class HttpClient {
  readonly #findRoute: FindRoute;
  readonly #firstPauseMs: number;

  constructor({ findRoute = findPublicRoute, firstPauseMs = 500 }: HttpClientOptions = {}) {
    this.#findRoute = findRoute;
    this.#firstPauseMs = firstPauseMs;
  }

  /** Answers what the other end says, whatever its status. Throws an `HttpFailure` when it says nothing. */
  async request(request: HttpRequest): Promise<HttpAnswer> {
    const { tries = 1, isTrouble = isPassingTrouble, signal } = request;
    for (let left = tries - 1, backOffMs = this.#firstPauseMs; ; left -= 1, backOffMs *= 2) {
      let askedMs = 0;
      try {
        const answer = await this.#follow(request);
        askedMs = askedPause(answer);
        if (left <= 0 || !isTrouble(answer) || askedMs > LONGEST_PAUSE_MS) return answer;
      } catch (error) {
        if (left <= 0 || !mayPass(error)) throw error;
      }
      // Programs that failed together shouldn't all come back together.
      const waitMs = Math.max(askedMs, backOffMs * (0.5 + Math.random() / 2));
      // What ended the pause is told by the next try.
      await pause(waitMs, null, { signal }).catch(() => {});
    }
  }

  /** Throws when an address is known to lie on a private network. One that can't be found now may be later. */
  async refusePrivate(address: string | URL, timeoutMs: number): Promise<void> {
    const url = webAddress(address);
    using time = within(timeoutMs, undefined);
    try {
      await this.#route(url, time.ending);
    } catch (error) {
      if (error instanceof HttpFailure && error.reason === 'blocked_by_guard') throw error;
    }
  }

  /** The certificate that a host shows, whether it is valid or not. Nothing else is asked of the host. */
  async certificate(address: string | URL, signal?: AbortSignal): Promise<ServedCertificate> {
    const url = webAddress(address);
    using time = within(TIMEOUT_MS, signal);
    const { ending } = time;
    return await askingFor(url, ending, async () =>
      servedCertificate(url, await this.#route(url, ending), ending),
    );
  }

  async #follow(request: HttpRequest): Promise<HttpAnswer> {
    const { method = 'GET', maxRedirects = MAX_REDIRECTS, timeoutMs = TIMEOUT_MS, signal } = request;
    const { mayFollow = () => true } = request;
    using time = within(timeoutMs, signal);
    const { ending } = time;
    const canFollow = maxRedirects > 0 && (method === 'GET' || method === 'HEAD');
    const redirects: Redirect[] = [];
    let url = webAddress(request.url);
    let headers = request.headers ?? {};
    while (true) {
      const answer = await this.#ask(url, { ...request, method, headers }, ending);
      const location = canFollow && REDIRECTS.includes(answer.status) ? answer.headers.get('location') : null;
      const next = location === null ? null : redirectTarget(location, url);
      if (next === null || !mayFollow(next.href)) return { ...answer, url: url.href, redirects };
      if (redirects.length === maxRedirects) throw new HttpFailure('too_many_redirects', url.host);
      redirects.push({ url: url.href, status: answer.status });
      url = next;
      headers = harmless(headers);
    }
  }

  async #ask(url: URL, request: HttpRequest, ending: AbortSignal): Promise<Answered> {
    const { method = 'GET', headers = {}, body, maxBytes = MAX_BYTES, tooLong, tries = 1 } = request;
    return askingFor(url, ending, async () => {
      const route = await this.#route(url, ending);
      const message = { url, method, headers, body, isRepeatable: tries > 1 };
      const response = await exchange(message, route, ending);
      const read = await readBody(response, maxBytes);
      if (read.isCut && tooLong !== 'cut') {
        throw new HttpFailure('network_error', url.host, 'answered with more than can be read.');
      }
      return { status: response.statusCode!, headers: headersOf(response.rawHeaders), ...read };
    });
  }

  /** No system ends a look-up early, so it is left to itself when nobody waits any longer. */
  async #route(url: URL, ending: AbortSignal): Promise<Route> {
    const route = this.#findRoute(url);
    const tooLate = once(ending, 'abort').then(() => Promise.reject(ending.reason));
    return Promise.race([route, tooLate]);
  }
}

/** The text of an answer, in the character set that it names. Many old pages name theirs only in themselves. */
export function answerText({ headers, body }: HttpAnswer): string {
  const type = headers.get('content-type') ?? '';
  const isPage = /html|^$/i.test(type);
  const start = isPage ? body.subarray(0, 1024).toString('latin1') : '';
  const charset =
    charsetOfMark(body) ?? (/charset\s*=\s*["']?([\w-]+)/i.exec(type) ?? CHARSET_OF_PAGE.exec(start))?.[1];
  try {
    const text = new TextDecoder(charset).decode(body);
    const isOld = isPage && charset === undefined && isMisread(text);
    return isOld ? new TextDecoder('windows-1252').decode(body) : text;
  } catch {
    return new TextDecoder().decode(body);
  }
}

/** An editor's mark at the start of a file counts for more than what a server says of all its files. */
function charsetOfMark([first, second, third]: Buffer): string | undefined {
  if (first === 0xef && second === 0xbb && third === 0xbf) return 'utf-8';
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  return first === 0xfe && second === 0xff ? 'utf-16be' : undefined;
}

/** Whether a page that names no character set has an older one. A few broken letters alone say nothing. */
function isMisread(text: string): boolean {
  const unreadable = text.match(/\uFFFD/g) ?? [];
  const foreign = text.match(/[^\x00-\x7F]/g) ?? [];
  return unreadable.length > foreign.length / 2;
}

/**
 * Aborts when the caller does, or when the time is up. Node.js keeps what `AbortSignal.timeout` makes until then, however
 * early the answer came, and a history takes thousands of requests in a minute.
 */
function within(milliseconds: number, signal: AbortSignal | undefined): Disposable & { ending: AbortSignal } {
  const controller = new AbortController();
  const end = () => controller.abort(signal?.reason);
  if (signal?.aborted) end();
  signal?.addEventListener('abort', end);
  const timer = setTimeout(() => {
    controller.abort(new DOMException('The time is up.', 'TimeoutError'));
  }, milliseconds).unref();
  return {
    ending: controller.signal,
    [Symbol.dispose]() {
      clearTimeout(timer);
      signal?.removeEventListener('abort', end);
    },
  };
}

/** Does what concerns one host, and tells its failures as the host's. */
async function askingFor<Result>(
  { host }: URL,
  ending: AbortSignal,
  ask: () => Promise<Result>,
): Promise<Result> {
  try {
    ending.throwIfAborted();
    return await ask();
  } catch (error) {
    if (!ending.aborted) throw toHttpFailure(error, host);
    throw ending.reason.name === 'TimeoutError' ? new HttpFailure('timeout', host) : ending.reason;
  }
}

function webAddress(address: string | URL): URL {
  const url = URL.parse(address);
  if (url && isWebAddress(url)) return withoutLogin(url);
  throw new AppError(
    'invalid_input',
    'This is not a web address.',
    {},
    'It begins with https:// or http://.',
  );
}

function redirectTarget(location: string, from: URL): URL {
  const url = URL.parse(location, from);
  if (url && isWebAddress(url)) return withoutLogin(url);
  throw new HttpFailure('network_error', from.host, 'redirects to something that is no web address.');
}

function isWebAddress({ protocol }: URL): boolean {
  return protocol === 'https:' || protocol === 'http:';
}

/** Addresses are logged and stored, which is no place for a password. */
function withoutLogin(url: URL): URL {
  url.username = '';
  url.password = '';
  return url;
}

function headersOf(rawHeaders: string[]): Headers {
  const headers = new Headers();
  for (let index = 0; index < rawHeaders.length; index += 2) {
    // These are the only characters that no header can hold.
    headers.append(rawHeaders[index]!, rawHeaders[index + 1]!.replace(/[\0\r\n]/g, ' '));
  }
  return headers;
}

function harmless(headers: Readonly<Record<string, string>>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => HARMLESS_HEADERS.includes(name.toLowerCase())),
  );
}

function isPassingTrouble({ status }: HttpAnswer): boolean {
  return status === 502 || status === 503 || status === 504;
}

function mayPass(error: unknown): boolean {
  return (
    error instanceof HttpFailure &&
    ['dns_failure', 'connection_failure', 'network_error'].includes(error.reason)
  );
}

/** How long the other end wants to be left alone, told in seconds or as a date. */
function askedPause({ headers }: HttpAnswer): number {
  const asked = headers.get('retry-after') ?? '0';
  const milliseconds = /^\d+$/.test(asked) ? Number(asked) * 1000 : Date.parse(asked) - Date.now();
  return Math.max(milliseconds || 0, 0);
}
