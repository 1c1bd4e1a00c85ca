import type { CommandInput } from '#engine/browser/protocol.ts';

export interface PageResponse {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array | string;
}

/** Answers every request of the application's own scheme, whatever its host. */
export type Serve = (address: string) => PageResponse | Promise<PageResponse>;

/** Refuses new windows and the browser's own message boxes, whatever the page does. */
const DOCUMENT_POLICY = 'sandbox allow-scripts allow-same-origin allow-forms allow-downloads';

/**
 * The application's own scheme. Browsers open no page of a scheme they don't know, so the page lives on an
 * https host that is reserved never to exist; here, at the edge, its addresses are translated both ways.
 */
export class Scheme {
  /** How every address of the page begins in the browser. */
  readonly site: string;
  readonly #serve: Serve;
  readonly #protocol: string;
  readonly #origin: string;

  /** The address is any in the page's host, such as `notes://window/`. */
  constructor(address: string, serve: Serve) {
    const { protocol, host } = new URL(address);
    this.#serve = serve;
    this.#protocol = protocol;
    this.#origin = `${protocol}//${host}/`;
    this.site = `https://${host}.invalid/`;
  }

  toBrowser(address: string): string {
    return address.replace(this.#origin, this.site);
  }

  toOwn(address: string): string {
    return address.startsWith(this.site) ? this.#origin + address.slice(this.site.length) : address;
  }

  /** True for the page's host, and for files that the page names by the scheme itself. */
  owns(address: string): boolean {
    return address.startsWith(this.site) || address.startsWith(this.#protocol);
  }

  async respond(address: string): Promise<Omit<CommandInput<'Fetch.fulfillRequest'> & object, 'requestId'>> {
    const { status, headers, body } = await this.#serve(this.toOwn(address));
    return {
      responseCode: status,
      responseHeaders: [
        ...Object.entries(headers).map(([name, value]) => ({
          name,
          value: this.#translatePolicy(name, value),
        })),
        { name: 'Content-Security-Policy', value: DOCUMENT_POLICY },
      ],
      body: Buffer.from(body).toString('base64'),
    };
  }

  #translatePolicy(header: string, value: string): string {
    if (header.toLowerCase() !== 'content-security-policy') return value;
    return value.replaceAll("'self'", `'self' ${this.#protocol}`);
  }
}
