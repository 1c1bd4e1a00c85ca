/*
 * Turns competitor pages into options for a RivalChooser and passes the choice back up. The
 * options and the active page get their ids from the same identity function, so the string that
 * reaches onChoose is the JSON of URL and variant, not a bare URL.
 */
import type { CompetitorPage } from '#shared/competitors/competitor-history.ts';
import { plural } from '../../../../components/format/figures.ts';
import { RivalChooser } from '../rival-chooser.tsx';
import { identity, stateLabels } from './page-rules.ts';

interface PageListProps {
  pages: readonly CompetitorPage[];
  active: CompetitorPage;
  /** Takes the identity of a page. */
  onChoose: (identity: string) => void;
}

export function PageList({ pages, active, onChoose }: PageListProps) {
  return (
    <RivalChooser
      labels={{ list: 'Competitor pages', dropDown: 'Competitor page' }}
      options={pages.map(optionOf)}
      active={identity(active)}
      onChoose={onChoose}
      hasLetters
    />
  );
}

/**
 * Variants of one URL stay apart by id and by text: path "/a" with variant "B" reads "/a · Variant
 * B". With no failed checks the note is null, which the chooser leaves out.
 */
function optionOf(page: CompetitorPage) {
  const { domain, path, variant, state, failedChecks, url } = page;
  return {
    id: identity(page),
    domain,
    path: path + (variant === null ? '' : ` · Variant ${variant}`),
    state: stateLabels[state],
    note: failedChecks > 0 ? plural(failedChecks, 'gap') : null,
    isChanged: state === 'changed',
    tip: url,
  };
}
