import { Check, Copy } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { Button } from '../../../../components/pieces/button.tsx';
import controls from '../../../../components/pieces/control.module.css';
import styles from './impact-simulator.module.css';

const COPIED_MS = 2000;

/** Copies the plan, or shows it to be copied by hand where the clipboard refuses. */
export function CopyPlan({ getPlan }: { getPlan: () => string }) {
  const [copied, setCopied] = useState<string | null>(null);
  const [isManual, setIsManual] = useState(false);
  const id = useId();
  const plan = getPlan();
  useEffect(() => {
    if (copied === null) return;
    const timer = setTimeout(() => setCopied(null), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);

  async function copy() {
    try {
      await navigator.clipboard.writeText(plan);
      setCopied(plan);
      setIsManual(false);
    } catch {
      setCopied(null);
      setIsManual(true);
    }
  }
  // Another plan than the one on the screen is no longer the one that was copied.
  const isCopied = copied === plan;
  return (
    <div className={styles.copy}>
      <Button size="small" icon={isCopied ? Check : Copy} onClick={copy}>
        <span aria-live="polite">{isCopied ? 'Plan copied' : 'Copy plan'}</span>
      </Button>
      {isManual && (
        <>
          <label htmlFor={id} className="small">
            Clipboard unavailable. Select the plan and copy it manually.
          </label>
          <textarea
            id={id}
            className={controls.input}
            rows={5}
            readOnly
            value={plan}
            onFocus={(event) => event.target.select()}
          />
        </>
      )}
    </div>
  );
}
