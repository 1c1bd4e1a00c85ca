import type { LucideIcon } from 'lucide-react';
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react';
import { formatInt } from '../format/figures.ts';
import styles from './tabs.module.css';
import { tip } from './tip.ts';

export interface Tab<Id> {
  id: Id;
  label: ReactNode;
  /** What it is called where its label is cut short. */
  name?: string;
  icon?: LucideIcon;
  /** Null while it is unknown. */
  count?: number | null;
}

interface TabsProps<Id> extends Omit<ComponentProps<'div'>, 'onSelect' | 'children'> {
  label: string;
  tabs: readonly Tab<Id>[];
  selected: Id;
  onSelect: (id: Id) => void;
  /** The id of the `TabPanel` below. */
  panel: string;
  /** The arrow keys only move the focus, for content that takes long to read. */
  manual?: boolean;
}

/** One stop for the Tab key; the arrow keys move within. */
export function Tabs<Id extends string>({
  label,
  tabs,
  selected,
  onSelect,
  panel,
  manual = false,
  ...props
}: TabsProps<Id>) {
  function moveWithArrows(event: KeyboardEvent<HTMLDivElement>) {
    // With one of these it is another key, such as the window's way back.
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const at = tabs.findIndex(({ id }) => tabId(panel, id) === (event.target as Element).id);
    const to = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: -1 }[event.key];
    const next = to === undefined ? undefined : tabs.at(to % tabs.length);
    if (!next || at < 0) return;
    event.preventDefault();
    if (!manual) onSelect(next.id);
    document.getElementById(tabId(panel, next.id))?.focus();
  }
  return (
    <div role="tablist" aria-label={label} className={styles.tabs} onKeyDown={moveWithArrows} {...props}>
      {tabs.map(({ id, icon: Icon, ...tab }) => (
        <button
          key={id}
          id={tabId(panel, id)}
          type="button"
          role="tab"
          aria-selected={id === selected}
          aria-controls={panel}
          tabIndex={id === selected ? 0 : -1}
          aria-label={tab.name}
          {...tip(tab.name, tab.name)}
          onClick={() => onSelect(id)}
        >
          {Icon && <Icon />}
          {tab.label}
          {typeof tab.count === 'number' && <span className={styles.count}>{formatInt(tab.count)}</span>}
        </button>
      ))}
    </div>
  );
}

interface TabPanelProps extends ComponentProps<'div'> {
  id: string;
  /** The tab whose content this is. */
  tab: string;
}

export function TabPanel({ id, tab, ...props }: TabPanelProps) {
  return <div role="tabpanel" id={id} aria-labelledby={tabId(id, tab)} {...props} />;
}

function tabId(panel: string, tab: string): string {
  return `${panel}-${tab}`;
}
