/*
 * Explains a change between two periods while keeping what was seen apart from what may have
 * caused it. `diagnoseHistory` turns the site's history into findings and dated events, and
 * `EVENTS` turns each event into a possible cause with a way to test it. Open entries are fetched
 * alongside, so that something urgent shows even if the figures don't reflect it yet.
 */
import { diagnoseHistory } from '#shared/history/diagnose-history.ts';
import type { HistoryDiagnosis } from '#shared/history/history-diagnosis.ts';
import { siteHistoryInput } from '#shared/history/site-history.ts';
import { whoseFigures } from '#shared/search/whose-figures.ts';
import { madeTool } from '../agent-tool.ts';
import { openEntries, urgentOf } from './open-entries.ts';

interface Hypothesis {
  /**
   * Worded as a possibility, since an event at the right time proves no cause.
   */
  mayBe: string;
  /**
   * Names other tools where they help, so an agent can go on from here by itself.
   */
  test: string;
}

/**
 * Taken from the diagnosis itself: a new kind of event there fails the type check here until
 * `EVENTS` has an entry for it.
 */
type EventKind = HistoryDiagnosis['context'][number]['kind'];

/** What an event of each kind may have done, and how to find out. */
const EVENTS: Readonly<Record<EventKind, (date: string) => Hypothesis>> = {
  release: (date) => ({
    mayBe: `The release of ${date} had to do with it.`,
    test: `Compare the pages it touched with others before and after ${date}, using page_changes and investigate_search.`,
  }),
  page_change: (date) => ({
    mayBe: `An edit that was seen on ${date} had to do with it.`,
    test: `See with page_changes which pages were edited, and whether only those moved.`,
  }),
  crawl: (date) => ({
    mayBe: `A problem found on the site's pages on ${date} keeps some of them out of search.`,
    test: 'Check whether the pages with the problem are the ones that lost clicks.',
  }),
  health: (date) => ({
    mayBe: `The site could not be reached or read properly around ${date}.`,
    test: 'Compare the days on which it answered with those on which it did not, using site_history.',
  }),
};

/**
 * No event stands for demand, so this one has no date and is added after the others.
 */
const DEMAND: Hypothesis = {
  mayBe: 'People searched more or less for what the site offers.',
  test: 'See with search_changes whether impressions moved for the same searches at unchanged positions.',
};

export const explainChange = madeTool({
  about:
    'Why clicks or visits changed: what moved between two periods of a site, apart from what may have caused it, with a test for each possible cause, and what is urgent there now.',
  takes: siteHistoryInput,
  async answer(input, ask) {
    const [entries, history] = await Promise.all([
      openEntries([input.siteUid], ask),
      ask('site.history', input),
    ]);
    const { previous, current, pages, queries, days, filterScope } = history;
    const { state, headline, findings, context, coverage, next, caveats } = diagnoseHistory(history);
    // Only a `changed` state gets hypotheses. A release and a crawl problem then give three: one
    // for each event, and demand last. With no events, demand stands alone.
    return {
      days,
      filterScope,
      urgent: urgentOf(entries),
      previous: { startDate: previous.startDate, endDate: previous.endDate },
      current: { startDate: current.startDate, endDate: current.endDate },
      observations: { state, headline, findings, pages, queries, events: context },
      hypotheses: state === 'changed' ? [...context.map(({ kind, date }) => EVENTS[kind](date)), DEMAND] : [],
      coverage,
      next,
      caveats: [...whoseFigures(history), ...caveats, ...history.caveats],
    };
  },
});
