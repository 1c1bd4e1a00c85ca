/*
 * Words what one check found of one differing field. Visible text and links have their own
 * wording, as neither is a plain value to quote; the other fields are quoted or said to be
 * missing.
 */
import type { PageChange } from '#shared/history/page-changes.ts';
import { plural } from '../../../../components/format/figures.ts';

interface ObservedProps {
  change: PageChange;
  field: PageChange['fields'][number];
  side: 'before' | 'after';
}

/** What one of the two checks found of a field that differs between them. */
export function Observed({ change, field, side }: ObservedProps) {
  const page = change[side];
  if (field === 'text') return textFound(change, side);
  if (field === 'links') return linksFound(change.links, side);
  // The two returns above leave just these three fields; an empty string reads as none recorded,
  // like null.
  const text = { title: page.title, heading: page.h1, canonical: page.canonical }[field];
  return text ? <bdi>{text}</bdi> : <span className="muted">None recorded</span>;
}

/** Texts of equal length are told apart by their fingerprints. */
function textFound({ before, after }: PageChange, side: ObservedProps['side']): string {
  const { wordCount, textHash } = { before, after }[side];
  const words = wordCount === null ? 'Word count unavailable' : plural(wordCount, 'word');
  // Two missing counts are equal as well, so the fingerprints then show next to "Word count
  // unavailable".
  const isSameLength = before.wordCount === after.wordCount;
  return isSameLength && textHash ? `${words} · Fingerprint ${textHash}` : words;
}

function linksFound(links: PageChange['links'], side: ObservedProps['side']): string {
  if (!links) return 'No link inventory';
  return side === 'before'
    ? `${plural(links.removedCount, 'link')} removed`
    : `${plural(links.addedCount, 'link')} added`;
}
