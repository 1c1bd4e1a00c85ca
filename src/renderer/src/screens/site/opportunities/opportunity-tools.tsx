/*
 * Offers the search field, the key hints, the site checks and the buttons for the selected entry.
 * It keeps no state: typing goes to the inspection, whose entries and selection come back
 * narrowed, and the two actions are handed to the lens, which also runs them from the keys.
 */
import { plural } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { KeyCap } from '../../../components/pieces/key-cap.tsx';
import { SearchField } from '../../../components/pieces/search-field.tsx';
import { SiteChecks } from '../checks/site-checks.tsx';
import { opportunityHold } from './entries/inspectable.ts';
import styles from './opportunity-tools.module.css';
import type { Inspection } from './use-inspection.ts';

interface OpportunityToolsProps {
  siteUid: string;
  inspection: Inspection;
  onDraft(): void;
  onToggleInspector(): void;
}

/** Looks for entries, brings new ones, and acts on the selected one. */
export function OpportunityTools({ siteUid, inspection, ...on }: OpportunityToolsProps) {
  const { search, isFiltered, entries, selected, inspectorOpen, onSearch } = inspection;
  // Without a selection there is no hold. A hold doesn't disable the button; it only changes its
  // words and adds the reason as a tip, so work can still be planned for later.
  const hold = opportunityHold(selected);
  // Goes by what is really on the screen, as an open inspector without a selected entry isn't
  // drawn.
  const isShown = inspectorOpen && selected !== undefined;
  return (
    <div className={styles.tools}>
      <SearchField
        label="Filter opportunities by query, page or issue"
        placeholder="Find a query, page or issue"
        value={search}
        onChange={onSearch}
      />
      <p className={styles.hints}>
        <span>
          <KeyCap>j</KeyCap>
          <KeyCap>k</KeyCap> Select
        </span>
        <span>
          <KeyCap>Space</KeyCap> Inspect
        </span>
        <span>
          <KeyCap>w</KeyCap> Create Work Order
        </span>
        {isFiltered && <span role="status">{plural(entries.length, 'match', 'matches')}</span>}
      </p>
      <div className={styles.acts}>
        <SiteChecks siteUid={siteUid} />
        <Button disabled={entries.length === 0} aria-expanded={isShown} onClick={on.onToggleInspector}>
          {inspectorOpen ? 'Hide Inspector' : 'Inspect Selected'}
        </Button>
        <Button disabled={!selected} tip={hold ?? undefined} onClick={on.onDraft}>
          {hold ? 'Plan held Work Order (w)' : 'Create Work Order (w)'}
        </Button>
      </div>
    </div>
  );
}
