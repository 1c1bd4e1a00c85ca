import { type FormEvent, useState } from 'react';
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { FINISHED } from '../order-words.ts';
import { parseScopeGlobs, ScopeGlobsField } from '../scope-globs-field.tsx';
import styles from './work-order-scope-editor.module.css';

/** Shows which files the change of an order may touch, and limits them. */
export function WorkOrderScopeEditor({ workOrder }: { workOrder: WorkOrderItem }) {
  const { id, status, scope } = workOrder;
  const [typed, setTyped] = useState<string | null>(null);
  const [saved, setSaved] = useState<string | null>(null);
  const act = useAct('Could not save the allowed paths.', { inPlace: true });
  const globs = scope?.length ? scope : null;

  function save(wanted: string[]) {
    setSaved(null);
    return act.run(async () => {
      const { workOrder: changed } = await invoke('workOrders.setScope', {
        id,
        scope: wanted.length > 0 ? wanted : null,
      });
      setTyped(null);
      setSaved(
        changed.scope?.length
          ? `The change may now touch only: ${changed.scope.join(', ')}.`
          : 'The change may now touch any file in the repository.',
      );
    });
  }
  function submit(event: FormEvent) {
    event.preventDefault();
    if (typed !== null) void save(parseScopeGlobs(typed));
  }

  return (
    <Section title="Allowed Paths" aria-label="Allowed paths for this Work Order">
      <p className={styles.scope}>
        {globs ? (
          <>
            The change may touch only: <span className="mono">{globs.join(', ')}</span>
          </>
        ) : (
          'The change may touch any file in the repository.'
        )}
      </p>
      {FINISHED.has(status) ? (
        <p className="small muted">This Work Order is finished, so its allowed paths no longer change.</p>
      ) : (
        <form className={styles.form} onSubmit={submit}>
          <ScopeGlobsField
            id={`wo-scope-${id}`}
            value={typed ?? (globs ?? []).join('\n')}
            onChange={setTyped}
            disabled={act.isBusy}
          />
          <div className={styles.acts}>
            <Button type="submit" size="small" disabled={act.isBusy || typed === null}>
              Save Allowed Paths
            </Button>
            {globs && (
              <Button size="small" look="quiet" disabled={act.isBusy} onClick={() => save([])}>
                Allow the Whole Repository
              </Button>
            )}
          </div>
          {act.error && <Banner tone="fail">{act.error}</Banner>}
          {saved && <Banner tone="pass">{saved}</Banner>}
        </form>
      )}
    </Section>
  );
}
