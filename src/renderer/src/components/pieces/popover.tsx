import { X } from 'lucide-react';
import { type ReactNode, type RefObject, useId, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useFocusTrap } from '../keyboard/use-focus-trap.ts';
import { useOutsidePress } from '../keyboard/use-outside-press.ts';
import { IconButton } from './button.tsx';
import { placeUnder } from './place-under.ts';
import styles from './popover.module.css';

/** Room for what it may still grow by, such as evidence read on request. */
const ROOM = 280;

interface PopoverProps {
  /** What it hangs from; pressing that again is for the host to handle. */
  anchor: RefObject<HTMLElement | null>;
  title: string;
  closeLabel?: string;
  onClose(): void;
  children: ReactNode;
}

/** Explains one thing on the screen, beside it. Mounted while it is open. */
export function Popover({ anchor, title, closeLabel = 'Close', onClose, children }: PopoverProps) {
  const box = useRef<HTMLDivElement>(null);
  const titleId = useId();
  useFocusTrap(box, true, { onEscape: onClose });
  useOutsidePress([box, anchor], onClose);
  useLayoutEffect(() => placeUnder(anchor.current, box.current, ROOM), [anchor]);
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: nothing is pressed here; a click only stops at the edge.
    <div
      ref={box}
      className={styles.popover}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      // In React's eyes it lies inside its host, which may be a row that opens on a click.
      onClick={(event) => event.stopPropagation()}
    >
      <div className={styles.head}>
        <h3 id={titleId} className="strong">
          {title}
        </h3>
        <IconButton icon={X} size="small" label={closeLabel} onClick={onClose} />
      </div>
      {children}
    </div>,
    document.body,
  );
}
