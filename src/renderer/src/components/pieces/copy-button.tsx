import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, type ButtonProps } from './button.tsx';

interface CopyButtonProps extends Omit<ButtonProps, 'icon' | 'onClick' | 'children'> {
  label: string;
  /** Made when it is copied. */
  text: () => string;
  /** What the button says for a moment after it was pressed. */
  copied?: string;
  refused?: string;
}

const OUTCOME_MS = 2500;

/** Copies text to the clipboard, also while the service is away. */
export function CopyButton({
  label,
  text,
  copied = 'Copied',
  refused = 'Clipboard unavailable',
  ...props
}: CopyButtonProps) {
  const [outcome, setOutcome] = useState<string | null>(null);
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(() => setOutcome(null), OUTCOME_MS);
    return () => clearTimeout(timer);
  }, [outcome]);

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
