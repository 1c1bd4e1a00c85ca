import { Check, Copy } from 'lucide-react';
import { Button, type ButtonProps } from './button.tsx';
import { usePassingState } from './use-passing-state.ts';

interface CopyButtonProps extends Omit<ButtonProps, 'icon' | 'onClick' | 'children'> {
  label: string;
  /** Made when it is copied. */
  text: () => string;
  /** What the button says for a moment after it was pressed. */
  copied?: string;
  refused?: string;
  /** How long it says so. */
  outcomeMs?: number;
}

/** Copies text to the clipboard, also while the service is away. */
export function CopyButton({
  label,
  text,
  copied = 'Copied',
  refused = 'Clipboard unavailable',
  outcomeMs = 2500,
  ...props
}: CopyButtonProps) {
  const [outcome, setOutcome] = usePassingState<string>(outcomeMs);

  async function copy() {
    try {
      await navigator.clipboard.writeText(text());
      setOutcome(copied);
    } catch {
      setOutcome(refused);
    }
  }
  return (
    <Button
      size="small"
      icon={outcome === copied ? Check : Copy}
      data-offline-ok=""
      {...props}
      onClick={copy}
    >
      <span aria-live="polite">{outcome ?? label}</span>
    </Button>
  );
}
