import { once } from 'node:events';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createSecureContext } from 'node:tls';
import { type FindRoute, findPublicRoute } from '#daemon/sources/http/find-route.ts';
import { type Certificate, certificateFor } from './certificate.ts';

/** What a host answers. `Response.error()` breaks the connection off. */
export type Answer = (request: Request) => Response | Promise<Response>;

/** Mostly of a host's certificate, for which this computer's own clock counts, and not the test's. */
export interface HostOptions {
  notBefore?: Date;
  notAfter?: Date;
  isTrusted?: boolean;
  /** Nothing listens for https there when false. */
  isSecure?: boolean;
}

interface Host {
  answer: Answer;
  isTrusted: boolean;
  isSecure: boolean;
  /** Made when first needed, since most tests never ask most hosts. */
  certificate: () => Certificate;
}

/**
 * The internet as a test wants it. Its hosts answer from this computer, over real connections. There are no others,
 * so nothing that a test does gets out.
 */
export class Internet {
  /** Every request that any host was sent, oldest first. */
  readonly asked: Request[] = [];
  readonly #hosts = new Map<string, Host>();
  readonly #addresses = new Map<string, string[]>();
  readonly #servers = new Map<string, Promise<http.Server>>();

  /** Puts a host on the internet, or another in its place. */
  host(name: string, answer: Answer, options: HostOptions = {}): void {
    const {
      notBefore = new Date('2020-01-01'),
      notAfter = new Date('2099-01-01'),
      isTrusted = true,
      isSecure = true,
    } = options;
    let made: Certificate | undefined;
    const certificate = () => {
      made ??= certificateFor(name, notBefore, notAfter);
      return made;
    };
    this.#hosts.set(name, { answer, isTrusted, isSecure, certificate });
  }

  /** Takes a host off the internet, so that nobody finds it any more. */
  remove(name: string): void {
    this.#hosts.delete(name);
  }

  /** Gives a name addresses of its own. Nobody answers there. */
  leads(name: string, ...addresses: string[]): void {
    this.#addresses.set(name, addresses);
  }

  /** For the service, which otherwise asks the system where a host is. */
  readonly findRoute: FindRoute = async (url) => {
    const host = this.#hosts.get(url.hostname);
    if (!host || (!host.isSecure && url.protocol === 'https:')) {
      if (!host) await findPublicRoute(url, async (name) => this.#lookUp(name));
      throw Object.assign(new Error('Nobody answers here.'), { code: 'ECONNREFUSED', syscall: 'connect' });
    }
    const server = await this.#servers.getOrInsertComputed(url.protocol, () => this.#serve(url.protocol));
    return {
      addresses: [{ address: '127.0.0.1', family: 4 }],
      port: (server.address() as AddressInfo).port,
      ...(host.isTrusted && { ca: host.certificate().cert }),
    };
  };

  async stop(): Promise<void> {
    for (const server of await Promise.all(this.#servers.values())) {
      server.close();
      server.closeAllConnections();
    }
  }

  #lookUp(name: string) {
    const addresses = this.#addresses.get(name);
    if (!addresses) throw Object.assign(new Error('There is no such host.'), { code: 'ENOTFOUND' });
    return addresses.map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
  }

  async #serve(protocol: string): Promise<http.Server> {
    const answer = (request: IncomingMessage, response: ServerResponse) => {
      // A host that breaks off, or is no longer listened to.
      this.#answer(request, response, protocol).catch(() => response.destroy());
    };
    const server =
      protocol === 'https:'
        ? https.createServer({ SNICallback: (name, use) => use(null, this.#secure(name)) }, answer)
        : http.createServer(answer);
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    return server;
  }

  #secure(name: string) {
    const host = this.#hosts.get(name);
    return host && createSecureContext(host.certificate());
  }

  async #answer(incoming: IncomingMessage, outgoing: ServerResponse, protocol: string): Promise<void> {
    const { method = 'GET', headers } = incoming;
    const url = new URL(`${protocol}//${headers.host}${incoming.url}`);
    const sent = await buffer(incoming);
    const request = new Request(url, {
      method,
      headers: Object.entries(headers).map(([name, value]) => [name, String(value)]),
      ...(sent.length > 0 && { body: sent }),
    });
    this.asked.push(request.clone());
    const response = await this.#hosts.get(url.hostname)!.answer(request);
    if (response.type === 'error') throw new Error('The connection breaks off.');
    // Node.js would tell the system's time.
    const date = response.headers.has('date') ? [] : ['date', new Date().toUTCString()];
    outgoing.writeHead(response.status, [...date, ...[...response.headers].flat()]);
    if (response.body) await pipeline(response.body, outgoing);
    else outgoing.end();
  }
}
