/*
 * Draws the palette's sections as grouped buttons and reports pointer, focus, click and scroll
 * back to its parent. It holds no selection and no count of its own: the parent passes in the
 * entries to draw and adds more when the end comes near.
 */
import { type UIEvent, useId } from 'react';
import { commandIcon } from './command-icon.tsx';
import styles from './command-palette.module.css';
import { GROUP_HEADINGS, type PaletteCommand, type PaletteSection } from './palette-command.ts';

interface PaletteEntriesProps {
  sections: readonly PaletteSection[];
  /**
   * Compared by identity, so it has to be one of the objects in sections, not a copy.
   */
  selected: PaletteCommand | undefined;
  onSelect: (command: PaletteCommand) => void;
  onRun: (command: PaletteCommand) => void;
  onScrollToEnd: () => void;
}

/** So far from the end that nobody sees it. */
const NEAR_END = 400;

/** What there is to choose from, under headings that stay in view. */
export function PaletteEntries({ sections, selected, onSelect, onRun, onScrollToEnd }: PaletteEntriesProps) {
  const id = useId();
  function onScroll({ currentTarget: list }: UIEvent<HTMLElement>) {
    // With a view of 500 in a list of 2000, this holds once scrollTop passes 1100. It fires on
    // every scroll event in that zone, so the callback has to bear repeated calls.
    if (list.scrollTop + list.clientHeight > list.scrollHeight - NEAR_END) onScrollToEnd();
  }
  // Moving the mouse selects, rather than merely being under it, so a list that scrolls beneath a
  // resting pointer keeps the keyboard's choice. Focus selects too, which keeps Tab and the arrows
  // together.
  const entry = (command: PaletteCommand) => (
    <button
      key={command.id}
      id={command.id}
      type="button"
      data-selected={command === selected}
      onMouseMove={() => onSelect(command)}
      onFocus={() => onSelect(command)}
      onClick={() => onRun(command)}
    >
      {commandIcon(command)}
      <span className="clip">{command.label}</span>
      {command.costBadge && (
        <span className={styles.cost} data-tone={command.costTone}>
          {command.costBadge}
        </span>
      )}
      {command.hint && <span className={`clip ${styles.hint}`}>{command.hint}</span>}
    </button>
  );
  return (
    <section className={styles.list} aria-label="Commands and sites" onScroll={onScroll}>
      {sections.length === 0 && <p className="muted">No matching sites or commands.</p>}
      {sections.map(({ group, entries }) => (
        <div key={group} role="group" aria-labelledby={`${id}-${group}`}>
          <h2 id={`${id}-${group}`}>{GROUP_HEADINGS[group]}</h2>
          {entries.map(entry)}
        </div>
      ))}
    </section>
  );
}
