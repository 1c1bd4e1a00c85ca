import { X } from 'lucide-react';
import { type RefObject, useEffect } from 'react';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { type Inspectable, inspectableKey, opportunityHold } from '../entries/inspectable.ts';
import styles from './detail-inspector.module.css';
import { CannibalisationDetails, FindingDetails, QuickWinDetails } from './entry-details.tsx';

interface DetailInspectorProps {
  entry: Inspectable;
  segmentLabel(segment: string): string;
  box: RefObject<HTMLElement | null>;
  onDraft(): void;
  onClose(): void;
}

/** All that is known of the selected entry, beside the lists or below them. */
export function DetailInspector({ entry, segmentLabel, box, onDraft, onClose }: DetailInspectorProps) {
  const key = inspectableKey(entry);
  // Below the lists nobody would see that it opened, or what it shows now.
  useEffect(() => {
    const inspector = box.current;
    if (!inspector || getComputedStyle(inspector).position !== 'static') return;
    inspector.scrollIntoView({ block: 'start' });
    inspector.focus({ preventScroll: true });
  }, [box, key]);
  // Beside the lists it makes them narrower, and so longer, until it closes.
  useEffect(() => {
    const keepInView = () => document.activeElement?.scrollIntoView({ block: 'nearest' });
    keepInView();
    return keepInView;
  }, []);

  const hold = opportunityHold(entry);
  return (
    <aside ref={box} aria-label="Detail Inspector Drawer" tabIndex={-1} className={styles.inspector}>
      <header>
        <h2 className="strong">Detail Inspector</h2>
        <IconButton icon={X} size="small" label="Close detail inspector" onClick={onClose} />
      </header>
      {entry.kind === 'quick_win' && (
        <QuickWinDetails win={entry.item} hold={hold} segment={segmentLabel(entry.item.segment)} />
      )}
      {entry.kind === 'cannibalisation' && <CannibalisationDetails pair={entry.item} hold={hold} />}
      {entry.kind === 'finding' && <FindingDetails finding={entry.item} />}
      <Button look="primary" tip={hold ?? undefined} onClick={onDraft}>
        {hold ? 'Plan held Work Order (w)' : 'Create Work Order from Selection (w)'}
      </Button>
    </aside>
  );
}
