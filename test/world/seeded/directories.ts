import type { Internet } from '../internet/internet.ts';

interface DirectoryListing {
  name: string;
  url: string;
  /** Null where programs are turned away. */
  phone: string | null;
}

/** Where Tidewell Plumbing is listed. One directory still has its number from before. */
export const LISTINGS: readonly DirectoryListing[] = [
  { name: 'Hotfrog', url: 'https://hotfrog.example/company/tidewell', phone: '(03) 5550 0142' },
  { name: 'StartLocal', url: 'https://startlocal.example/tidewell-plumbing', phone: '03 5550 7719' },
  { name: 'Yellow Pages', url: 'https://yellowpages.example/vic/belmont/tidewell', phone: null },
];

export function putDirectoriesOnline(internet: Internet): void {
  for (const { url, phone } of LISTINGS) {
    internet.host(new URL(url).host, (request) => {
      if (phone === null) return new Response('', { status: 403 });
      if (request.url !== url) return new Response('', { status: 404 });
      const body = `<title>Tidewell Plumbing</title><h1>Tidewell Plumbing</h1><p>Call ${phone}</p>`;
      return new Response(body, { headers: { 'content-type': 'text/html; charset=utf-8' } });
    });
  }
}
