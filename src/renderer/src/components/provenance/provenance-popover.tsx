import { type ReactNode, useRef, useState } from 'react';
import type { Provenance } from '#bridge/records/provenance.ts';
import { formatObservedAt } from '../format/dates.ts';
import { formatInt } from '../format/figures.ts';
import { formatMicros } from '../format/money.ts';
import { Popover } from '../pieces/popover.tsx';
import { Term, TermList } from '../pieces/term-list.tsx';
import { tip } from '../pieces/tip.ts';
import { EvidenceReader, useEvidence } from './evidence-reader.tsx';
import styles from './provenance.module.css';

interface ProvenancePopoverProps {
  provenance: Provenance | null | undefined;
  /** The figure. Pressing it tells where it came from. */
  children: ReactNode;
  title?: string;
  /** Names the figure to screen readers, where its text alone doesn't. */
  triggerLabel?: string;
}

/** A figure that shows where it came from. Without a provenance it is just the figure. */
export function ProvenancePopover({ provenance, children, ...props }: ProvenancePopoverProps) {
  return provenance ? <Inspectable {...{ provenance, children, ...props }} /> : children;
}

function Inspectable({
  provenance,
  children,
  title = 'Metric Provenance',
  triggerLabel,
}: ProvenancePopoverProps & { provenance: Provenance }) {
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const { source, observedAt, sampleSize, note, blobSha256 } = provenance;
  // Kept here, so that what was read is still there when the popover opens again.
  const evidence = useEvidence(blobSha256 ?? null);
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={styles.trigger}
        aria-label={triggerLabel}
        aria-haspopup="dialog"
        aria-expanded={open}
        {...tip('Click to inspect metric provenance')}
        onClick={(event) => {
          // The row it stands in may open on a click.
          event.stopPropagation();
          setOpen(!open);
        }}
      >
        {children}
      </button>
      {open && (
        <Popover
          anchor={trigger}
          title={title}
          closeLabel="Close provenance popover"
          onClose={() => setOpen(false)}
        >
          <TermList>
            <Term name="Source">
              <span className="mono">{source}</span>
            </Term>
            <Term name="Observed">{observedAt ? formatObservedAt(observedAt) : 'Unavailable'}</Term>
            {typeof sampleSize === 'number' && <Term name="Sample">{formatInt(sampleSize)}</Term>}
            <Term name="Cost / Cache">{costWords(provenance)}</Term>
            {note && <Term name="Note">{note}</Term>}
            {blobSha256 && (
              <Term name="Evidence">
                <span className="mono">{blobSha256.slice(0, 16)}…</span>
              </Term>
            )}
          </TermList>
          {blobSha256 && <EvidenceReader {...evidence} />}
        </Popover>
      )}
    </>
  );
}

function costWords({ cacheHit, paidMicros }: Provenance): string {
  if (cacheHit) return 'Cache hit (US$0.0000)';
  return typeof paidMicros === 'number' ? formatMicros(paidMicros) : 'US$0.0000 (free)';
}
