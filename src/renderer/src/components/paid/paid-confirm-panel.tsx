/*
 * Puts a priced run before the user and starts it only when they confirm. The parent owns the
 * preview and decides what follows: it hears when the request begins and ends, receives the
 * resulting job, and handles cancelling. The panel does not follow the job itself. Being over a
 * cap blocks confirming but not cancelling.
 */
import { Play, X } from 'lucide-react';
import { useId } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { capsToRaise } from '#shared/caps-to-raise.ts';
import type { PaidPreview } from '#shared/daemon-registry/paid-preview.ts';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';
import { formatMicros } from '../format/money.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button, IconButton } from '../pieces/button.tsx';
import { Caps } from './caps.tsx';
import { describePaidPayload } from './describe-paid-payload.ts';
import styles from './paid-confirm-panel.module.css';

interface PaidConfirmPanelProps {
  /** What the service has priced: confirming sends exactly that. */
  preview: PaidPreview;
  /** Names the run: "7×7 Maps grid for “dentist”" */
  title: string;
  /** Nothing paid is sent. */
  freeOnly?: boolean;
  /**
   * Gets true before the request goes out and false after the act has ended.
   */
  onPendingChange?: (isPending: boolean) => void;
  /**
   * `deduplicated` is passed on so the parent can tell a repeated confirmation from a new run.
   */
  onConfirmed: (run: Pick<BridgeResult<'paid.confirm'>, 'job' | 'deduplicated'>) => void;
  onCancel: () => void;
}

/**
 * Keyed by the names found in `caps.exceeds`, and phrased to follow "would go over".
 */
const CAP_LABELS = {
  run: 'the per-run cap',
  daily: "today's workspace cap",
  site_monthly: "this site's monthly cap",
};

/** The only way to a paid run: what is sent, what it costs at most, and what the caps leave. */
export function PaidConfirmPanel({ preview, title, freeOnly = false, ...props }: PaidConfirmPanelProps) {
  // Confirming sends back only `previewId`; the payload and the amounts are here for display.
  const { previewId, payload, estimatedMicros, caps } = preview;
  const { run, isBusy } = useAct('The paid run could not start.');
  const headingId = useId();
  // Either false or a full sentence, which serves as banner text and as the button's `disabled`
  // reason. A string there keeps the button reachable by keyboard with the reason as its tip, and
  // it takes precedence over "Starting…". With 'run' and 'daily' exceeded it says "the per-run cap
  // and today's workspace cap".
  const tooDear =
    caps.exceeds.length > 0 &&
    `This run would go over ${caps.exceeds.map((cap) => CAP_LABELS[cap]).join(' and ')}, so it will not run. Raise ${capsToRaise(caps.exceeds)}, or check less at once.`;

  async function confirm() {
    props.onPendingChange?.(true);
    // `onConfirmed` sits inside the act, after the awaited call, so a rejected confirmation never
    // reaches the parent as a started run.
    await run(async () => {
      const { job, deduplicated } = await invoke('paid.confirm', { previewId });
      props.onConfirmed({ job, deduplicated });
    });
    // Follows the awaited act, so on success the parent has the job before it hears that nothing
    // is pending.
    props.onPendingChange?.(false);
  }

  const price = formatMicros(estimatedMicros);
  // `freeOnly` changes wording only; the request is the same either way.
  const confirmLabel = freeOnly ? 'Run it (US$0, nothing paid is sent)' : `Confirm and spend up to ${price}`;
  return (
    <section aria-labelledby={headingId} className={styles.panel}>
      <header>
        <h3 id={headingId} className="head">
          {freeOnly ? 'Confirm the free run: ' : 'Confirm paid run: '}
          {title}
        </h3>
        <IconButton
          icon={X}
          size="small"
          label={freeOnly ? 'Cancel this run' : 'Cancel paid run'}
          disabled={isBusy}
          onClick={props.onCancel}
        />
      </header>
      <div>
        <h4 className="strong">What will be sent</h4>
        <ul className={styles.sent}>
          {describePaidPayload(payload).map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </div>
      <Caps preview={preview} />
      {tooDear && <Banner tone="fail">{tooDear}</Banner>}
      <footer>
        <Button disabled={isBusy} onClick={props.onCancel}>
          Cancel
        </Button>
        <Button look="primary" icon={Play} disabled={tooDear || (isBusy && 'Starting…')} onClick={confirm}>
          {isBusy ? 'Starting…' : confirmLabel}
        </Button>
      </footer>
    </section>
  );
}
