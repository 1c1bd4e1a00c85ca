/*
 * Writes text to the clipboard and lets the buttons confirm it. The provider holds the last copied
 * text for a moment, and each button compares its own text with that, so two buttons with equal
 * text both say 'Copied'. A button needs CopiedTexts above it, as the default context has a copy
 * that does nothing.
 */
import { Check, Copy } from 'lucide-react';
import { createContext, type ReactNode, useContext } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { Button, type ButtonProps } from '../../../components/pieces/button.tsx';
import { usePassingState } from '../../../components/pieces/use-passing-state.ts';

const COPIED_MS = 1700;

interface Copying {
  /** The last text, for a moment */
  copied: string | null;
  copy: (text: string) => void;
}

const CopyingContext = createContext<Copying>({ copied: null, copy: () => {} });

/** Has all buttons below it that copy one text say so together, and only those of the last text. */
export function CopiedTexts({ children }: { children: ReactNode }) {
  const [copied, setCopied] = usePassingState<string>(COPIED_MS);
  const notices = useNotices();

  async function copy(text: string) {
    // An earlier failure goes first, so that it does not stand beside a copy that worked.
    notices.clear('failure');
    try {
      await navigator.clipboard.writeText(text);
      setCopied(text);
    } catch {
      notices.fail('Clipboard write unavailable in this context.');
    }
  }
  return <CopyingContext value={{ copied, copy }}>{children}</CopyingContext>;
}

interface CopyTextProps extends Omit<ButtonProps, 'icon' | 'onClick' | 'children'> {
  label: string;
  /** Null while there is nothing to copy. */
  text: string | null;
}

/**
 * The default for `disabled` applies only when the prop is left out. A caller that passes false
 * with a null text gets an enabled button, and the check in onClick then keeps null from being
 * copied.
 */
export function CopyText({ label, text, disabled = text === null, ...props }: CopyTextProps) {
  const { copied, copy } = useContext(CopyingContext);
  const isCopied = text !== null && copied === text && !disabled;
  return (
    <Button
      size="small"
      icon={isCopied ? Check : Copy}
      data-offline-ok=""
      disabled={disabled}
      {...props}
      onClick={() => text !== null && copy(text)}
    >
      <span aria-live="polite">{isCopied ? 'Copied' : label}</span>
    </Button>
  );
}
