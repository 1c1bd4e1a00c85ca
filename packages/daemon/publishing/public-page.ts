import { createHash } from 'node:crypto';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { HttpAnswer, HttpClient } from '../sources/http/http-client.ts';

/** A site, its certificate and its caches can take some seconds to follow. */
const TRIES = 5;

/** Opens a report's address as its reader would. Answers in sentences what isn't as it should be there. */
export async function problemsAt(http: HttpClient, url: string, secretPath: string): Promise<string[]> {
  const problems: string[] = [];
  try {
    const isAbsent = ({ status }: HttpAnswer) => status !== 200;
    const { status } = await http.request({ url, tries: TRIES, isTrouble: isAbsent });
    if (status !== 200) {
      problems.push(
        `The report is on the target, but its address does not show it yet (HTTP ${status}). Check the target's public address.`,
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
export async function isStillShown(http: HttpClient, url: string, sha256: string): Promise<boolean> {
  const isShown = ({ status, body }: HttpAnswer) =>
    status === 200 && createHash('sha256').update(body).digest('hex') === sha256;
  try {
    return isShown(await http.request({ url, tries: TRIES, isTrouble: isShown }));
  } catch {
    return false;
  }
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
