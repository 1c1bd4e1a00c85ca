import { answerText, type HttpAnswer } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

/** Enough to see whether it is the site's own page that comes. */
export const FIRST_BYTES = 10_000;

/** Statuses with which a site turns away whoever looks like a program. With 202, hosts test whether it is a browser. */
export const TURNED_AWAY: readonly number[] = [202, 401, 403, 429];

/** What stands in place of the page while a host tests for robots with HTTP 200. */
const ROBOT_TEST =
  /<title[^>]*>\s*((one moment, please|just a moment|you are being redirected)(\.{3}|…)|bot verification|making sure you(['’]|&#39;)re not a bot!)\s*<|request unsuccessful\. incapsula incident|<script[^>]* src="\/aes\.js"/i;

/** Whether a site lets no program read the page. Visitors may get in all the same. */
export function turnsProgramsAway(answer: HttpAnswer): boolean {
  const { status } = answer;
  return TURNED_AWAY.includes(status) || (status === 200 && ROBOT_TEST.test(beginningOf(answer)));
}

/** Whether an answer is a page of the site, and neither an error, a file, a test for robots nor its host's. */
export function isPage(answer: HttpAnswer): boolean {
  const { status, headers } = answer;
  const isHtml = /html|^$/i.test(headers.get('content-type') ?? '');
  return status >= 200 && status < 300 && isHtml && !turnsProgramsAway(answer) && !isHostsNotice(answer);
}

/** Also of those that only say "Not found", or which error of PHP came first. */
const PAGE_START =
  /^<(?:!doctype\s+html|html|head|title|meta|link|style|script|noscript|body|div|center|h1|p|br|b)(?=[\s/>])/i;

/** Empty ones allow crawlers everything, and nobody to sell adverts. Any other file is there for what it says. */
const MAY_BE_EMPTY = /\/(?:robots|ads|app-ads)\.txt$/i;

/** Whether a file came and no web page, whatever type it is said to have. Comments and declarations may stand before either. */
export function isFile(answer: HttpAnswer): boolean {
  const text = beginningOf(answer)
    .replaceAll(/<!--.*?-->|<\?.*?\?>/gs, '')
    .trimStart();
  return text === '' ? MAY_BE_EMPTY.test(new URL(answer.url).pathname) : !PAGE_START.test(text);
}

/** A title that says nothing else, since a business may sell suspended ceilings, or how a lapsed domain leads to adverts. */
const SUSPENDED =
  /<title[^>]*>\s*((this|your|the) )?((web|site|account|domain|hosting|service) ?)+(has )?((been|is|was) )?(temporarily )?(suspended|expired)[.!]?\s*([-–|][^<]*)?<|location\.href="\/lander"/i;

/** Whether visitors see what a host shows in place of a site that it has suspended, or doesn't have. */
export function isHostsNotice(answer: HttpAnswer): boolean {
  return URL.parse(answer.url)?.pathname.startsWith('/cgi-sys/') || SUSPENDED.test(beginningOf(answer));
}

/** What comes in place of a page is short, and says so in its title. Pages can have megabytes. */
function beginningOf(answer: HttpAnswer): string {
  return answerText({ ...answer, body: answer.body.subarray(0, FIRST_BYTES) });
}

/** To its visitors a suspended site is gone, although its host answers them. */
export function assertNotSuspended(answer: HttpAnswer): HttpAnswer {
  if (!isHostsNotice(answer)) return answer;
  throw new HttpFailure('suspended', new URL(answer.redirects[0]?.url ?? answer.url).host);
}
