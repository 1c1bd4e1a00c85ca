import { createHash } from 'node:crypto';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { html } from '#shared/reports/markup.ts';
import type { HttpAnswer, HttpClient } from '../sources/http/http-client.ts';

/** A site, its certificate and its caches can take some seconds to follow. */
const TRIES = 5;

export interface PublicPage {
  url: string;
  /** The title of the report */
  title: string;
  sha256: string;
}

/** Opens a report's address as its reader would. Answers in sentences what isn't as it should be there. */
export async function problemsAt(http: HttpClient, page: PublicPage, secretPath: string): Promise<string[]> {
  const { url } = page;
  const problems: string[] = [];
  try {
    const isAbsent = (answer: HttpAnswer) => !isShown(answer, page);
    const answer = await http.request({ url, tries: TRIES, isTrouble: isAbsent });
    if (isAbsent(answer)) {
      const what =
        answer.status === 200 ? 'shows another page' : `does not show it yet (HTTP ${answer.status})`;
      problems.push(
        `The report is on the target, but its address ${what}. Check the target's public address.`,
      );
    }
  } catch (error) {
    problems.push(`${PRODUCT_NAME} could not open the address to check it: ${plainErrorMessage(error)}`);
  }
  if (await isListed(http, url, secretPath)) {
    problems.push('The folder lists its files, so anybody can find the report there. Turn that listing off.');
  }
  return problems;
}

/** Whether a page can still be read at an address, from wherever it comes. */
export async function isStillShown(http: HttpClient, page: PublicPage): Promise<boolean> {
  const isTrouble = (answer: HttpAnswer) => isShown(answer, page);
  try {
    return isTrouble(await http.request({ url: page.url, tries: TRIES, isTrouble }));
  } catch {
    return false;
  }
}

/** Some hosts add a script of their own to what they show, and some answer any address with their front page. */
function isShown({ status, body }: HttpAnswer, { title, sha256 }: PublicPage): boolean {
  if (status !== 200) return false;
  const isWhole = createHash('sha256').update(body).digest('hex') === sha256;
  return isWhole || body.includes(html`<title>${title}</title>`.__html);
}

async function isListed(http: HttpClient, url: string, secretPath: string): Promise<boolean> {
  const folder = new URL(url.endsWith('/') ? '..' : '.', url);
  try {
    const { status, body } = await http.request({ url: folder, tooLong: 'cut' });
    return status === 200 && body.includes(secretPath);
  } catch {
    return false;
  }
}
