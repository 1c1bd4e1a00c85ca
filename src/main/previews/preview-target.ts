import { AppError } from '#shared/errors/app-error.ts';

/** The one local server that a preview shows, and may reach. */
export interface PreviewTarget {
  origin: string;
  port: number;
  url: string;
}

const HOST = '127.0.0.1';
const FIRST_OPEN_PORT = 1024;

/** Only a server that somebody started on this computer, in plain view: never one of the system's own. */
export function parsePreviewTargetUrl(rawUrl: string): PreviewTarget {
  const url = URL.parse(rawUrl.trim());
  if (!url) throw new AppError('invalid_input', 'Preview URL must be a valid http://127.0.0.1:<port> URL.');
  if (url.protocol !== 'http:') {
    throw new AppError('forbidden', 'Ephemeral previews may only load http://127.0.0.1:<port> URLs.');
  }
  if (url.hostname !== HOST) {
    throw new AppError('forbidden', 'Ephemeral previews are restricted strictly to 127.0.0.1.');
  }
  if (url.username || url.password) {
    throw new AppError('forbidden', 'Preview URL must not include embedded credentials.');
  }
  const port = Number(url.port);
  if (port < FIRST_OPEN_PORT) {
    throw new AppError('invalid_input', 'Preview URL must specify a non-privileged port (1024–65535).');
  }
  return { origin: url.origin, port, url: url.href };
}

export function isAllowedPreviewRequest(requestUrl: string, allowedPort: number): boolean {
  const url = URL.parse(requestUrl);
  if (!url || !['http:', 'ws:'].includes(url.protocol) || url.username || url.password) return false;
  return url.hostname === HOST && url.port === String(allowedPort);
}
