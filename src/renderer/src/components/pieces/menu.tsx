/*
 * Renders a button that toggles a floating list of actions. The open state lives with the button,
 * and the list is mounted only while it is set, so focus trap, outside press and placement start
 * afresh at each opening. The list is portalled to the body and reports back through its close
 * callback.
 */
import type { LucideIcon } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { focusableIn, useFocusTrap } from '../keyboard/use-focus-trap.ts';
import { useOutsidePress } from '../keyboard/use-outside-press.ts';
import { Button, type ButtonProps } from './button.tsx';
import styles from './menu.module.css';
import { placeUnder } from './place-under.ts';

export interface MenuItem {
  /**
   * Also the React key of its entry, so labels within one menu must differ.
   */
  label: string;
  icon?: LucideIcon;
  disabled?: boolean;
  onSelect(): void;
}

interface MenuProps extends ButtonProps {
  items: readonly MenuItem[];
}

/** A button with more to do than fits on the screen. */
export function Menu({ items, ...button }: MenuProps) {
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button
        {...button}
        ref={trigger}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && <MenuList items={items} trigger={trigger} onClose={() => setOpen(false)} />}
    </>
  );
}

interface MenuListProps {
  items: readonly MenuItem[];
  trigger: RefObject<HTMLButtonElement | null>;
  onClose(): void;
}

function MenuList({ items, trigger, onClose }: MenuListProps) {
  const list = useRef<HTMLDivElement>(null);
  useFocusTrap(list, true, { onEscape: onClose });
  // The trigger counts as inside: closing on its press would let the click that follows open the
  // list again.
  useOutsidePress([list, trigger], onClose);
  useLayoutEffect(
    () => placeUnder(trigger.current, list.current, list.current!.offsetHeight + 12),
    [trigger],
  );

  function moveWithArrows(event: KeyboardEvent<HTMLDivElement>) {
    const stops = focusableIn(event.currentTarget);
    const at = stops.indexOf(document.activeElement as HTMLElement);
    const to = { ArrowUp: at - 1, ArrowDown: at + 1, Home: 0, End: -1 }[event.key];
    if (to === undefined) return;
    event.preventDefault();
    // Wraps at both ends: of three stops, down from the last gives 3 % 3 = 0, and up from the
    // first gives -1, which `at` reads as the last.
    stops.at(to % stops.length)?.focus();
  }

  return createPortal(
    <div ref={list} className={styles.menu} role="menu" tabIndex={-1} onKeyDown={moveWithArrows}>
      {items.map(({ icon: Icon, label, disabled, onSelect }) => (
        <button
          key={label}
          type="button"
          role="menuitem"
          disabled={disabled}
          onClick={(event) => {
            // React passes events through the portal to the host, whose own click handler would
            // otherwise run too.
            event.stopPropagation();
            onClose();
            onSelect();
          }}
        >
          {Icon && <Icon />}
          {label}
        </button>
      ))}
    </div>,
    document.body,
  );
}
