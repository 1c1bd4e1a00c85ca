import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { InboxView } from '#shared/inbox/inbox-vocabulary.ts';
import { roomInAnswer } from '../server/record-size.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { isCrawlProblem } from './crawl-problems.ts';
import { inboxEntry, triageItem } from './inbox-entry.ts';
import { countInbox, type InboxItem, readInbox } from './read-inbox.ts';

/** More might not fit into one answer. What is most urgent comes first, and the counts are those of all. */
const MOST_ENTRIES = 5_000;

/** One view of the Inbox. The counts are those of all its entries, or of all of one site's. */
export async function listInbox(
  service: ServiceContext,
  { view = 'open', siteUid, limit }: NonNullable<DaemonInput<'inbox.list'>> = {},
): Promise<DaemonOutput<'inbox.list'>> {
  const items = await readItems(service, siteUid);
  const listed = await withPages(service, firstOf(inView(items, view), limit));
  return { view, items: listed.map(inboxEntry).filter(roomInAnswer()), counts: countInbox(items) };
}

/** The open entries, as agents and the portfolio read them. */
export async function listTriage(
  service: ServiceContext,
  { siteUid, limit }: NonNullable<DaemonInput<'triage.list'>> = {},
): Promise<DaemonOutput<'triage.list'>> {
  const items = await readItems(service, siteUid);
  const listed = await withPages(service, firstOf(inView(items, 'open'), limit));
  return { items: listed.map(triageItem).filter(roomInAnswer()), counts: countInbox(items).open };
}

/** Fills in what takes a look at single pages, which would be too much for entries that nobody sees. */
export async function withPages(service: ServiceContext, items: InboxItem[]): Promise<InboxItem[]> {
  const problems = items.map(({ condition }) => condition).filter(isCrawlProblem);
  if (problems.length === 0) return items;
  const described = await service.storeWork.read('describeCrawlProblems', problems);
  const byKey = new Map(described.map((condition) => [condition.id, condition]));
  return items.map((item) => ({ ...item, condition: byKey.get(item.condition.id) ?? item.condition }));
}

async function readItems(service: ServiceContext, siteUid: string | undefined): Promise<InboxItem[]> {
  if (siteUid !== undefined) requireSite(service.stores.workspace, { siteUid });
  const items = await readInbox(service);
  return siteUid === undefined ? items : items.filter(({ condition }) => condition.site_uid === siteUid);
}

function firstOf(items: InboxItem[], limit = MOST_ENTRIES): InboxItem[] {
  return items.slice(0, Math.min(limit, MOST_ENTRIES));
}

/** What is put aside stands in the order in which it was, or comes back. */
function inView(items: InboxItem[], view: InboxView): InboxItem[] {
  const listed = items.filter((item) => item.view === view);
  const moment = ({ decision }: InboxItem) => Date.parse(decision!.until ?? decision!.decidedAt);
  if (view === 'snoozed') return listed.sort((one, other) => moment(one) - moment(other));
  if (view === 'dismissed') return listed.sort((one, other) => moment(other) - moment(one));
  return listed;
}
