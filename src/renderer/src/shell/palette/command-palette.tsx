/*
 * Shows the command palette as a modal dialog: a search field above a list of commands and sites.
 * The query filters everything into sections, which are flattened into one list for the keyboard,
 * while only the first part of it is drawn. Keyboard and mouse move the same selection, an index
 * into that flat list, and running a command closes the palette first.
 */
import { Search } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { plural } from '../../components/format/figures.ts';
import { useFocusTrap } from '../../components/keyboard/use-focus-trap.ts';
import { KeyCap } from '../../components/pieces/key-cap.tsx';
import { PALETTE_BUTTON_ID } from '../top-bar/top-bar.tsx';
import styles from './command-palette.module.css';
import { firstEntries, type PaletteCommand, paletteSections } from './palette-command.ts';
import { PaletteEntries } from './palette-entries.tsx';
import type { PaletteSite } from './site-commands.ts';

interface CommandPaletteProps {
  sites: readonly PaletteSite[];
  /** Everything but the sites themselves. */
  actions: readonly PaletteCommand[];
  onOpenSite: (siteUid: string) => void;
  onClose: () => void;
}

/**
 * Both the first portion and the amount added at each scroll to the end. Half of it is kept drawn
 * beyond the selection.
 */
const DRAWN_AT_ONCE = 60;

/** The keyboard's way to everything. Mounted while it is open. */
export function CommandPalette({ sites, actions, onOpenSite, onClose }: CommandPaletteProps) {
  const [query, setQuery] = useState('');
  const [selection, setSelection] = useState(0);
  /** How many entries are drawn. Hundreds of sites have thousands. */
  const [drawn, setDrawn] = useState(DRAWN_AT_ONCE);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  useFocusTrap(box, true, {
    initialFocus: field,
    onEscape: onClose,
    fallbackFocus: () => document.getElementById(PALETTE_BUTTON_ID),
  });

  // Filtering runs again only when an input changes, so the command objects stay the same while
  // the selection moves. The selection relies on that, since entries are compared by identity.
  const sections = useMemo(
    () => paletteSections([...actions, ...sites.map((site) => siteCommand(site, onOpenSite))], query),
    [actions, sites, onOpenSite, query],
  );
  const entries = sections.flatMap((section) => section.entries);
  // The list may have become shorter.
  const at = Math.min(selection, entries.length - 1);
  // With no matches the index is -1, so this is undefined: Enter then does nothing and the status
  // reads "No matches".
  const selected = entries[at];
  // The arrow keys can go past what has been drawn. With 60 drawn, index 45 raises the count to
  // 75, so the selected entry is in the document when the effect below looks for it.
  const count = Math.max(drawn, at + DRAWN_AT_ONCE / 2);
  // Command ids double as element ids in the list, so they have to be unique in the document. A
  // layout effect scrolls before the browser paints.
  useLayoutEffect(() => {
    if (selected) document.getElementById(selected.id)?.scrollIntoView({ block: 'nearest' });
  }, [selected]);

  function run(command: PaletteCommand | undefined) {
    if (!command) return;
    // Closing comes first, so a command that changes what is open has the last word.
    onClose();
    command.run();
  }
  function onKeyDown(event: KeyboardEvent) {
    // Enter also ends the composing of a character.
    if (event.nativeEvent.isComposing) return;
    // Steps start from the clamped index, not from the stored one: if selection is 9 and only 4
    // entries are left, ArrowUp goes from 3 to 2. Both ends stop instead of wrapping round.
    if (event.key === 'ArrowDown') setSelection(Math.min(at + 1, entries.length - 1));
    else if (event.key === 'ArrowUp') setSelection(Math.max(at - 1, 0));
    else if (event.key === 'Enter') run(selected);
    else return;
    // Reached only for the keys handled above; it keeps the arrows from moving the text cursor.
    // Other keys have returned and go on to the field.
    event.preventDefault();
  }

  // Only a press on the veil itself closes; one inside the dialog bubbles up with another target.
  // Focus stays in the field while the arrows move, so the status line is what announces the
  // selected label.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for the mouse only; the keyboard has Escape.
    <div
      className={styles.veil}
      onMouseDown={({ target, currentTarget }) => target === currentTarget && onClose()}
    >
      <div
        ref={box}
        className={styles.palette}
        role="dialog"
        aria-modal="true"
        aria-label="Command and Verb Palette"
      >
        <div className={styles.search}>
          <Search />
          <input
            ref={field}
            type="text"
            aria-label="Search commands and sites"
            placeholder="Search sites, reports and actions…"
            autoComplete="off"
            spellCheck={false}
            value={query}
            onChange={(event) => {
              // A new query starts again at its first match and with the first portion, however
              // far the previous list had been scrolled.
              setQuery(event.target.value);
              setSelection(0);
              setDrawn(DRAWN_AT_ONCE);
            }}
            onKeyDown={onKeyDown}
          />
          <KeyCap>Esc</KeyCap>
        </div>
        <p role="status" className="unseen">
          {selected?.label ?? 'No matches'}
        </p>
        <PaletteEntries
          sections={firstEntries(sections, count)}
          selected={selected}
          onScrollToEnd={() => setDrawn(count + DRAWN_AT_ONCE)}
          onSelect={(command) => setSelection(entries.indexOf(command))}
          onRun={run}
        />
        <footer className={styles.legend}>
          <KeyCap>↑</KeyCap>
          <KeyCap>↓</KeyCap>
          <span>Navigate</span>
          <KeyCap>↵</KeyCap>
          <span>Run</span>
          <KeyCap>Esc</KeyCap>
          <span>Close</span>
          <span className="num">{plural(entries.length, 'result')}</span>
        </footer>
      </div>
    </div>
  );
}

function siteCommand(site: PaletteSite, onOpenSite: (siteUid: string) => void): PaletteCommand {
  const { site_uid, name, domain, slug } = site;
  // The domain and the slug are searched along with the name, so any of the three finds the site.
  return {
    id: `site-${site_uid}`,
    label: name,
    group: 'Sites',
    hint: domain,
    keywords: slug,
    run: () => onOpenSite(site_uid),
  };
}
