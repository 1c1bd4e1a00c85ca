/*
 * Joins a free text box with a list of suggestions. The typed text goes to the form unchanged
 * through `onChange` and also filters the options, while choosing an option sends that option's
 * value instead. Focus stays in the text box throughout: the keys are handled there, the
 * highlighted option is only an index, and presses on the list or the toggle are kept from taking
 * focus, since a blur closes the list. The hint below warns of a doubtful value but never blocks
 * it.
 */
import { ChevronDown, TriangleAlert } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import type { SiteToMatch } from '#shared/google-properties.ts';
import { IconButton } from '../pieces/button.tsx';
import { TextField } from '../pieces/text-field.tsx';
import styles from './google-property-field.module.css';
import {
  type GoogleProperties,
  type GooglePropertyKind,
  isMeasurementId,
  optionsFor,
  PROPERTY_KINDS,
  type PropertyOption,
  propertyVisibility,
} from './google-property-lists.ts';

interface GooglePropertyFieldProps {
  kind: GooglePropertyKind;
  /** The id of the text box */
  id: string;
  label: string;
  value: string;
  /**
   * Gets the raw text at each change, spaces included, or the `value` of a chosen option.
   */
  onChange: (value: string) => void;
  /** Its properties come first. */
  site: SiteToMatch;
  state: GoogleProperties;
  /** The focus string by which links find the field */
  dataFocus?: string;
}

/** Takes any property, and offers those that the account can read. */
export function GooglePropertyField({
  kind,
  id,
  label,
  value,
  onChange,
  site,
  state,
  dataFocus,
}: GooglePropertyFieldProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Kept apart from `value`: the arrow key and the toggle open with an empty filter, so the whole
  // list shows even when the box already holds a property.
  const [filter, setFilter] = useState('');
  // An index into `shown`, not into `options`. It has to go back to 0 when the filter changes,
  // which `open` sees to.
  const [active, setActive] = useState(0);
  const field = useRef<HTMLDivElement>(null);
  const words = PROPERTY_KINDS[kind];
  const options = optionsFor(kind, state, site);
  // An empty filter splits into one empty word, which every text includes, so all options are
  // shown.
  const shown = options.filter(holdsEvery(filter.trim().toLowerCase().split(/\s+/)));
  const canOpen = options.length > 0;
  // Options can go away while `isOpen` is true, so what is drawn and what the keys do depend on
  // both.
  const isExpanded = isOpen && canOpen;
  const focusBox = () => field.current?.querySelector('input')?.focus();

  function open(by: string) {
    setFilter(by);
    setActive(0);
    setIsOpen(true);
  }

  function choose(option: PropertyOption) {
    onChange(option.value);
    setIsOpen(false);
    focusBox();
  }

  // Keys that are not used here return early and keep their usual effect: Enter with the list
  // closed, or with no match, still reaches the form.
  function onKeyDown(event: KeyboardEvent) {
    const chosen = shown[active];
    // Opening comes first, so the first press highlights option 0 and the next moves to 1. With
    // three options shown, further presses stay at 2.
    if (event.key === 'ArrowDown' && !isExpanded) open('');
    else if (event.key === 'ArrowDown') setActive(Math.min(active + 1, shown.length - 1));
    else if (event.key === 'ArrowUp' && isExpanded) setActive(Math.max(active - 1, 0));
    else if (event.key === 'Enter' && isExpanded && chosen) choose(chosen);
    else if (event.key === 'Escape' && isExpanded) setIsOpen(false);
    else return;
    // Escape would otherwise close what the form stands in, too.
    event.stopPropagation();
    // Keeps the arrows from moving the caret and Enter from submitting the form when it only chose
    // an option.
    event.preventDefault();
  }

  // The text box names the active option by this id, so both sides have to build it the same way.
  const optionId = (index: number) => `${id}-option-${index}`;
  return (
    <div ref={field} className={styles.field} data-focus={dataFocus}>
      <TextField
        id={id}
        label={label}
        hint={hintFor(whatIsWrong(kind, value, state), canOpen, words.list, state.note)}
        mono
        value={value}
        onChange={(text) => {
          onChange(text);
          if (canOpen) open(text);
        }}
        onKeyDown={onKeyDown}
        onBlur={() => setIsOpen(false)}
        autoComplete="off"
        spellCheck={false}
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={isExpanded}
        aria-controls={isExpanded ? `${id}-list` : undefined}
        aria-activedescendant={isExpanded && shown[active] ? optionId(active) : undefined}
      />
      <span className={styles.toggle}>
        <IconButton
          icon={ChevronDown}
          size="small"
          label={`${isExpanded ? 'Hide' : 'Show'} the account’s ${words.list}`}
          disabled={!canOpen && (state.note ?? `The account has no ${words.list}.`)}
          aria-expanded={isExpanded}
          // Focus stays in the text box.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => {
            // A closed list opens unfiltered. The box is then focused by hand, because the press
            // was kept from moving focus and the list needs the box's keys and blur.
            if (isExpanded) return setIsOpen(false);
            open('');
            focusBox();
          }}
        />
      </span>
      {isExpanded && (
        <div
          className={styles.list}
          role="listbox"
          id={`${id}-list`}
          aria-label={`The account’s ${words.list}`}
        >
          {shown.length === 0 && <p className="small muted">None match; what you typed is kept as it is.</p>}
          {shown.map((option, index) => (
            // biome-ignore lint/a11y/useFocusableInteractive: focus stays in the text box, which names the active one.
            // biome-ignore lint/a11y/useKeyWithClickEvents: the text box hears the keys.
            <div
              key={option.value}
              id={optionId(index)}
              ref={index === active ? scrollIntoList : undefined}
              role="option"
              aria-selected={index === active}
              onMouseDown={(event) => event.preventDefault()}
              onMouseMove={() => setActive(index)}
              onClick={() => choose(option)}
            >
              <span className="mono clip">{option.primary}</span>
              <span className="small muted clip">
                {option.matchesSite && 'This site · '}
                {option.secondary}
              </span>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Each word may match in any place and order, ignoring case: "12 shop" finds a property named
 * "Shop" with the ID "properties/123". The words must come in lower case, as only the option's
 * text is lowered here.
 */
function holdsEvery(words: readonly string[]) {
  return ({ value, primary, secondary }: PropertyOption) => {
    const text = `${value} ${primary} ${secondary}`.toLowerCase();
    return words.every((word) => text.includes(word));
  };
}

/**
 * The measurement ID is looked for first because it needs a different remedy than missing access.
 * That check works without a list; the second one says nothing when visibility is null.
 */
function whatIsWrong(kind: GooglePropertyKind, value: string, state: GoogleProperties): string | null {
  if (isMeasurementId(kind, value)) {
    return 'This is a measurement ID. The property ID is a number: Google Analytics shows it under Admin, Property details.';
  }
  return propertyVisibility(kind, value, state) === false
    ? 'Not in the signed-in account’s list: collection fails until that account is given access.'
    : null;
}

/**
 * A warning goes before everything else. The note appears only when there is nothing to choose
 * from, so a GA4 failure is not shown under a Search Console field that has options.
 */
function hintFor(wrong: string | null, canOpen: boolean, list: string, note: string | null): ReactNode {
  if (wrong) {
    return (
      <span className={styles.wrong}>
        <TriangleAlert /> {wrong}
      </span>
    );
  }
  return canOpen ? `Type to search the account’s ${list}, or enter one it will be given later.` : note;
}

/**
 * Serves as a ref: React calls it with the element when an option becomes active and with null
 * when it stops being so. "nearest" leaves the list still if the option is already in view.
 */
function scrollIntoList(option: HTMLElement | null): void {
  option?.scrollIntoView({ block: 'nearest' });
}
