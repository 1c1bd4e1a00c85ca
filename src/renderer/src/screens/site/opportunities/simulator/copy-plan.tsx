import { Check, Copy } from 'lucide-react';
import { useId, useState } from 'react';
import { Button } from '../../../../components/pieces/button.tsx';
import controls from '../../../../components/pieces/control.module.css';
import { usePassingState } from '../../../../components/pieces/use-passing-state.ts';
import styles from './impact-simulator.module.css';

const COPIED_MS = 2000;

/** Copies the plan, or shows it to be copied by hand where the clipboard refuses. */
export function CopyPlan({ getPlan }: { getPlan: () => string }) {
  const [copied, setCopied] = usePassingState<string>(COPIED_MS);
  const [isManual, setIsManual] = useState(false);
  const id = useId();
  const plan = getPlan();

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
