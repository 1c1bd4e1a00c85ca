import type { ServiceContext } from '../../service-context.ts';
import { type PageContent, readContent } from './read-content.ts';

/** In characters. Below that, a page is read faster than it is handed to a thread. */
const LIGHT = 100_000;

/** Reads a page without holding up the service: a heavy one, or one made to be, takes a second and more. */
export async function readPageAside(
  { storeWork }: Pick<ServiceContext, 'storeWork'>,
  html: string,
  address: string,
): Promise<PageContent> {
  return html.length < LIGHT ? readContent(html, address) : storeWork.read('readPage', { html, address });
}
