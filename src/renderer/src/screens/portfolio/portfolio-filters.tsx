/*
 * Renders the controls that narrow the portfolio: group, search text, tag and a button that clears
 * them. The caller owns the view, and each control reports through `onChange` just the part it
 * changes. Two helpers work out the groups and tags on offer, and both keep the current choice
 * among them even if no site has it any longer, so an active filter stays visible.
 */
import { FilterX } from 'lucide-react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { clientGroupLabel } from '../../components/format/labels.ts';
import { Button } from '../../components/pieces/button.tsx';
import { Filters, ScreenTools } from '../../components/pieces/screen-head.tsx';
import { SearchField } from '../../components/pieces/search-field.tsx';
import { SelectField } from '../../components/pieces/select-field.tsx';
import { tip } from '../../components/pieces/tip.ts';
import { ADD_SITE_GROUPS } from '../../components/site/site-groups.ts';
import { DEFAULT_VIEW, type GroupChoice, isFiltered, type PortfolioView } from './model/portfolio-view.ts';
import styles from './portfolio-filters.module.css';

interface PortfolioFiltersProps {
  view: PortfolioView;
  /**
   * Takes a part of the view, to be merged into the rest: a changed search carries only `search`,
   * and the other fields have to keep their values.
   */
  onChange: (part: Partial<PortfolioView>) => void;
  /**
   * Read only to find out whether a site is in the custom group.
   */
  sites: readonly PortfolioRow[];
  /** Every tag in use */
  tags: readonly string[];
  isWeekly: boolean;
}

/** Which sites to show. */
export function PortfolioFilters({ view, onChange, sites, tags, isWeekly }: PortfolioFiltersProps) {
  // `sort` and `days` have no control here. They are read so that clearing can put them back over
  // the defaults, as they do not decide which sites are shown.
  const { group, search, tag, sort, days } = view;
  return (
    <ScreenTools className={styles.tools}>
      <div role="group" aria-label="Filter portfolio by group" className={styles.groups} data-offline-ok="">
        {groupsToOffer(sites, group, isWeekly).map((each) => (
          <button
            key={each}
            type="button"
            aria-pressed={each === group}
            onClick={() => onChange({ group: each })}
          >
            {each === 'all' ? 'All' : clientGroupLabel(each)}
          </button>
        ))}
      </div>
      <Filters className={styles.filters}>
        <SearchField
          className={styles.search}
          label="Filter sites by name or domain"
          placeholder="Search sites or domains"
          value={search}
          onChange={(text) => onChange({ search: text })}
        />
        {(tags.length > 0 || tag !== '') && (
          <div className={styles.tag}>
            <SelectField
              label="Filter by tag"
              layout="bare"
              options={tagOptions(tags, tag)}
              value={tag}
              onChange={(chosen) => onChange({ tag: chosen })}
              {...tip(tag || 'Filter by tag', 'Filter by tag')}
            />
          </div>
        )}
        {isFiltered(view) && (
          <Button look="quiet" icon={FilterX} onClick={() => onChange({ ...DEFAULT_VIEW, sort, days })}>
            <span>Clear filters</span>
          </Button>
        )}
      </Filters>
    </ScreenTools>
  );
}

/** Weekly reports leave prospects out. "Custom" is for sites that came from elsewhere. */
function groupsToOffer(
  sites: readonly PortfolioRow[],
  chosen: GroupChoice,
  isWeekly: boolean,
): GroupChoice[] {
  // Also offered while chosen. Otherwise its button would vanish with the last such site, and the
  // group would still apply with nothing shown as pressed.
  const hasCustom = chosen === 'custom' || sites.some(({ client_group }) => client_group === 'custom');
  // A weekly report normally drops 'prospect', but not while it is the chosen group, so switching
  // to the report does not take the pressed button away.
  const groups = ADD_SITE_GROUPS.filter((each) => each !== 'prospect' || !isWeekly || chosen === each);
  return ['all', ...groups, ...(hasCustom ? (['custom'] as const) : [])];
}

/**
 * Lists the option for all tags first, then a chosen tag that is gone, then the tags in use.
 */
function tagOptions(tags: readonly string[], chosen: string) {
  // A tag can be chosen and then disappear from the sites. It is added back, as the field would
  // otherwise hold a value without an option: 'news' chosen with only 'shop' in use gives All
  // tags, #news and #shop.
  const isGone = chosen !== '' && !tags.includes(chosen);
  return [
    { value: '', label: 'All tags' },
    ...[...(isGone ? [chosen] : []), ...tags].map((tag) => ({ value: tag, label: `#${tag}` })),
  ];
}
