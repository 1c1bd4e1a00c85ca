/** Google's refusals, in the words and forms in which each of its services gives them. */
export const refusals = {
  /** Search Console's older form, without a status of its own. It looks just like having no access. */
  searchQuota: () =>
    olderForm(403, 'quotaExceeded', 'Search Analytics load quota exceeded. Learn about usage limits.'),
  searchTooFast: () =>
    olderForm(403, 'quotaExceeded', 'Search Analytics QPS quota exceeded. Learn about usage limits.'),
  searchNoAccess: (siteUrl: string) =>
    olderForm(
      403,
      'forbidden',
      `User does not have sufficient permission for site '${siteUrl}'. See also: https://support.google.com/webmasters/answer/2451999.`,
    ),
  searchBadRequest: (parameter: string) =>
    olderForm(400, 'invalidParameter', `Invalid value for ${parameter}.`),
  inspectionNoAccess: () =>
    newerForm(
      403,
      'PERMISSION_DENIED',
      'You do not own this site, or the inspected URL is not part of this property.',
    ),
  inspectionQuota: (siteUrl: string) =>
    newerForm(429, 'RESOURCE_EXHAUSTED', `Quota exceeded for ${siteUrl}.`),
  analyticsNoAccess: () =>
    newerForm(
      403,
      'PERMISSION_DENIED',
      'User does not have sufficient permissions for this property. To learn more about Property ID, see https://developers.google.com/analytics.',
    ),
  hourlyTokens: () =>
    newerForm(
      429,
      'RESOURCE_EXHAUSTED',
      'Exhausted property tokens for a project per hour. These quota tokens will return in under an hour.',
    ),
  concurrentRequests: () =>
    newerForm(
      429,
      'RESOURCE_EXHAUSTED',
      'Exhausted concurrent requests quota. Please send fewer requests concurrently.',
    ),
  noAllowance: () =>
    newerForm(
      429,
      'RESOURCE_EXHAUSTED',
      "Quota exceeded for quota metric 'Requests' and limit 'Requests per minute'.",
      {
        reason: 'RATE_LIMIT_EXCEEDED',
        metadata: {
          quota_limit: 'DefaultRequestsPerMinutePerProject',
          quota_limit_value: '0',
          consumer: 'projects/123',
        },
      },
    ),
  switchedOff: (service: string) =>
    newerForm(
      403,
      'PERMISSION_DENIED',
      `${service} has not been used in project 123 before or it is disabled.`,
      {
        reason: 'SERVICE_DISABLED',
        metadata: { service, consumer: 'projects/123' },
      },
    ),
  scopeMissing: () =>
    newerForm(403, 'PERMISSION_DENIED', 'Request had insufficient authentication scopes.', {
      reason: 'ACCESS_TOKEN_SCOPE_INSUFFICIENT',
    }),
  tokenExpired: () =>
    newerForm(
      401,
      'UNAUTHENTICATED',
      'Request had invalid authentication credentials. Expected OAuth 2 access token.',
      {
        reason: 'ACCESS_TOKEN_EXPIRED',
      },
    ),
  badKey: () =>
    newerForm(400, 'INVALID_ARGUMENT', 'API key not valid. Please pass a valid API key.', {
      reason: 'API_KEY_INVALID',
    }),
  badRequest: (message: string) => newerForm(400, 'INVALID_ARGUMENT', message),
  notFound: (message: string) => newerForm(404, 'NOT_FOUND', message),
  pageFailed: () =>
    olderForm(
      500,
      'lighthouseError',
      'Lighthouse returned error: ERRORED_DOCUMENT_REQUEST. Lighthouse was unable to reliably load the page you requested. (Status code: 404)',
    ),
  unavailable: () => newerForm(503, 'UNAVAILABLE', 'The service is currently unavailable.'),
  /** From a machine on the way, which knows nothing of JSON. */
  badGateway: () =>
    new Response('<html><title>502</title></html>', {
      status: 502,
      headers: { 'content-type': 'text/html' },
    }),
  connectionLost: () => Response.error(),
};

/** The token service has yet another form. */
export function tokenRefusal(status: number, error: string, error_description: string): Response {
  return Response.json({ error, error_description }, { status });
}

function olderForm(code: number, reason: string, message: string): Response {
  return Response.json(
    { error: { code, message, errors: [{ message, domain: 'global', reason }] } },
    { status: code },
  );
}

function newerForm(
  code: number,
  status: string,
  message: string,
  info?: { reason: string; metadata?: object },
): Response {
  const details = info && [
    { '@type': 'type.googleapis.com/google.rpc.ErrorInfo', domain: 'googleapis.com', ...info },
  ];
  return Response.json({ error: { code, message, status, ...(details && { details }) } }, { status: code });
}
