import type { LucideIcon } from 'lucide-react';
import { type ReactNode, type RefObject, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useFocusTrap } from '../keyboard/use-focus-trap.ts';
import styles from './dialog.module.css';

interface DialogProps {
  /** "alertdialog" for a question that has to be answered. */
  role?: 'dialog' | 'alertdialog';
  title: string;
  icon?: LucideIcon;
  tone?: 'fail' | 'warn';
  /** Escape, and a press beside the dialog. */
  onClose(): void;
  /** The first control when absent. */
  initialFocus?: RefObject<HTMLElement | null>;
  /** The id of the text that explains it. */
  describedBy?: string;
  children: ReactNode;
}

/** Lies over the whole window until it is closed. For a yes or no use `useConfirm`. */
export function Dialog({
  role = 'dialog',
  title,
  icon: Icon,
  tone,
  onClose,
  children,
  ...props
}: DialogProps) {
  const box = useRef<HTMLDivElement>(null);
  const titleId = useId();
  useFocusTrap(box, true, { initialFocus: props.initialFocus, onEscape: onClose });
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: for the mouse only; the keyboard has Escape.
    <div
      className={styles.veil}
      onMouseDown={({ target, currentTarget, detail }) =>
        // The second press of a double one is still meant for the button that opened the dialog.
        target === currentTarget && detail < 2 && onClose()
      }
      // So it is where an answer has come to lie under the mouse.
      onClickCapture={(event) => {
        if (event.detail < 2) return;
        event.preventDefault();
        event.stopPropagation();
      }}
      // In React's eyes it lies inside its host, which may be a form: an answer here must not send that again.
      onSubmit={(event) => event.stopPropagation()}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles have it. */}
      <div
        ref={box}
        className={styles.dialog}
        role={role}
        aria-modal="true"
        aria-labelledby={titleId}
        aria-describedby={props.describedBy}
      >
        <h2 id={titleId} className={`head ${styles.title}`} data-tone={tone}>
          {Icon && <Icon />}
          {title}
        </h2>
        {children}
      </div>
    </div>,
    document.body,
  );
}

/** The buttons that close a dialog, the safe one first. */
export function DialogActions({ children }: { children: ReactNode }) {
  return <footer className={styles.actions}>{children}</footer>;
}
