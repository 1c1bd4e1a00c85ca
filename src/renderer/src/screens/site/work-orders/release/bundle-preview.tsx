import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import styles from './bundle-preview.module.css';
import type { Bundle } from './use-bundle.ts';

/** What a release would do, or has done. */
export function BundlePreview({ bundle }: { bundle: Bundle }) {
  const { shown, isBusy, ship, close } = bundle;
  if (!shown) return null;
  const { branchName, publishPolicy, workOrderIds, dryRun, notes } = shown;
  return (
    <Section
      title={dryRun ? 'Release PR Dry-Run Preview' : 'Release PR Prepared'}
      actions={
        <>
          {dryRun && (
            <Button size="small" look="primary" disabled={isBusy} onClick={() => ship(shown)}>
              Confirm & Bundle PR
            </Button>
          )}
          <Button size="small" data-offline-ok="" onClick={close}>
            Close
          </Button>
        </>
      }
    >
      <p className="small muted">
        Branch: <span className="mono">{branchName}</span> · Policy: {publishPolicy} · Orders:{' '}
        {workOrderIds.length}
      </p>
      <p className={`prose ${styles.notes}`}>{notes}</p>
    </Section>
  );
}
