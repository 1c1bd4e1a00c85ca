import { PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';

const CONNECTION = 'Check the internet connection and try again.';
/** For what did answer, if with nothing of use. */
const LATER = 'Try again in a few minutes.';

const FAILURES = {
  timeout: { code: 'timeout', what: 'did not answer in time.', next: 'Try again in a moment.' },
  dns_failure: {
    code: 'provider_unavailable',
    what: 'could not be found on the internet.',
    next: 'Check the internet connection and, where you typed the address, how it is written.',
  },
  tls_failure: {
    code: 'provider_unavailable',
    what: 'offers no secure connection that can be trusted.',
    next: 'Check its security certificate, and the date and time of this computer.',
  },
  connection_failure: { code: 'provider_unavailable', what: 'refused the connection.', next: CONNECTION },
  too_many_redirects: {
    code: 'provider_unavailable',
    what: 'redirects too many times.',
    next: 'Open the address in a browser to see where it leads.',
  },
  network_error: { code: 'provider_unavailable', what: 'gave no complete answer.', next: CONNECTION },
  suspended: {
    code: 'provider_unavailable',
    what: 'shows a notice of its host instead of its own pages: it may be suspended.',
    next: 'Ask its host what became of it.',
  },
  blocked_by_guard: {
    code: 'ssrf_blocked',
    what: `is on a private network, where ${PRODUCT_NAME} fetches nothing.`,
    next: 'Use an address that anybody on the internet can open.',
  },
} as const;

/** Why there is no answer of the site's own. */
export type HttpFailureReason = keyof typeof FAILURES;

/** Thrown when a host gave no answer. One of any status is an answer. */
export class HttpFailure extends AppError {
  override readonly name: string = 'HttpFailure';
  readonly reason: HttpFailureReason;
  /** There never was a connection, so the other end knows nothing of the request. */
  readonly neverLeft: boolean;

  constructor(
    reason: HttpFailureReason,
    host: string,
    what?: string,
    neverLeft = reason === 'dns_failure' || reason === 'blocked_by_guard',
  ) {
    const failure = FAILURES[reason];
    const next = what && reason === 'network_error' ? LATER : failure.next;
    super(failure.code, `${host} ${what ?? failure.what}`, { reason, host }, next);
    this.reason = reason;
    this.neverLeft = neverLeft;
  }
}

/** What Node.js threw while a host was asked. */
export function toHttpFailure(error: unknown, host: string): unknown {
  // Anything without a code is a fault of ours.
  if (error instanceof HttpFailure || error instanceof TypeError) return error;
  const { code } = (error ?? {}) as { code?: unknown };
  if (typeof code !== 'string') return error;
  return new HttpFailure(reasonOf(code), host, undefined, isOfConnecting(error) || undefined);
}

/** Where a host has several addresses, what went wrong with each comes together. */
function isOfConnecting(error: unknown): boolean {
  return error instanceof AggregateError || (error as NodeJS.ErrnoException).syscall === 'connect';
}

const REASONS: readonly (readonly [codes: RegExp, HttpFailureReason])[] = [
  [/^(ENOTFOUND|EAI_)/, 'dns_failure'],
  [/^ETIMEDOUT$/, 'timeout'],
  [/^(ECONNREFUSED|EHOSTUNREACH|ENETUNREACH|EADDRNOTAVAIL)$/, 'connection_failure'],
  // What OpenSSL says of certificates has no common form.
  [/^(ERR_TLS|ERR_SSL|EPROTO$)|CERT|SIGNATURE|CRL|HOSTNAME|INVALID_(CA|PURPOSE)/, 'tls_failure'],
];

function reasonOf(code: string): HttpFailureReason {
  return REASONS.find(([codes]) => codes.test(code))?.[1] ?? 'network_error';
}
