/*
 * A controlled form that creates an order for one or several pages. The draft belongs to the
 * parent: what is typed goes up through onChange as a whole new draft and comes back as `order`.
 * On submit, newOrderInput turns the draft into the input of the call or yields nothing, which
 * stops there with a notice. After a successful call the draft is reset and the parent gets the
 * new id. The two banners about freezes and local proof inform, and do not block the submit.
 */
import { ShieldCheck, Snowflake, X } from 'lucide-react';
import { type FormEvent, useId } from 'react';
import { DEFAULT_PLAYBOOKS } from '#shared/work-orders/default-playbooks.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { Banner } from '../../../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { useReleases } from '../../../../components/site/site-queries.ts';
import { KIND_OPTIONS } from '../order-words.ts';
import { ScopeGlobsField } from '../scope-globs-field.tsx';
import styles from './create-work-order-form.module.css';
import { EMPTY_ORDER, type NewOrder, newOrderInput } from './new-order.ts';

interface CreateWorkOrderFormProps {
  siteUid: string;
  order: NewOrder;
  /**
   * Gets the complete draft, not just the part that changed.
   */
  onChange: (order: NewOrder) => void;
  /**
   * Called last, after the notice and the reset of the draft, and not at all when the call throws.
   */
  onCreated: (id: string) => void;
  onClose: () => void;
}

/** Writes a Work Order for coding agents. What was typed stays with the lens when the form is closed. */
export function CreateWorkOrderForm({
  siteUid,
  order,
  onChange,
  onCreated,
  onClose,
}: CreateWorkOrderFormProps) {
  const act = useAct('Failed to create Work Order.');
  const notices = useNotices();
  const titleId = useId();
  // These two steer the form. `local_suburb` brings up the banner about proof, and a comparison
  // makes the target URLs read-only and hides the freeze override. Picking another kind also
  // writes its default playbook over the slug, even one typed by hand.
  const { kind, comparison } = order;
  // Builds on the `order` of this render, so of two calls in one handler the second would undo the
  // first. Fields that change together go into one part, as `kind` and `playbookSlug` do.
  const change = (part: Partial<NewOrder>) => onChange({ ...order, ...part });
  // Gives a text field its value and its handler in one spread. The keys are limited to texts,
  // because the handler writes a string; `comparison` and `overridesFreeze` have handlers of their
  // own.
  const field = (key: 'title' | 'locality' | 'playbookSlug' | 'targets' | 'brief' | 'paths') => ({
    value: order[key],
    onChange: (value: string) => change({ [key]: value }),
  });

  async function create(event: FormEvent) {
    event.preventDefault();
    const input = newOrderInput(siteUid, order);
    // HTML's `required` accepts a text made of spaces alone, so the draft is judged again here,
    // before anything goes over the bridge.
    if (!input) return notices.fail('Enter a title and at least one target URL.');
    notices.clear('notice');
    await act.run(async () => {
      // The order exists by now in either case: a freeze changes the lane that is named, and
      // warnings are added to the notice without stopping anything.
      const { workOrder, warnings, heldByFreeze } = await invoke('workOrders.create', input);
      // The notice names the playbook that the answer gives back, not the slug that was typed.
      const { id, title, playbook_slug: playbook } = workOrder;
      const said = heldByFreeze
        ? `Work Order "${title}" created in Held (Freeze) lane.`
        : `Created Work Order "${title}" (${playbook}).`;
      notices.tell(warnings.length > 0 ? `${said} Warnings: ${warnings.join(' ')}` : said);
      // Keeps the kind and the playbook for the next order. The rest goes back to EMPTY_ORDER, so
      // the comparison and the freeze override of this order aren't carried along. A call that
      // throws doesn't get here, and the draft stays as it was.
      onChange({ ...EMPTY_ORDER, kind, playbookSlug: order.playbookSlug });
      onCreated(id);
    });
  }

  return (
    <Panel>
      <form className={styles.form} aria-labelledby={titleId} onSubmit={create}>
        <header>
          <h2 id={titleId} className="head">
            New work order (one page or several)
          </h2>
          <IconButton
            icon={X}
            label="Close create work order form"
            size="small"
            data-offline-ok=""
            onClick={onClose}
          />
        </header>
        {comparison && (
          <SavedComparison comparison={comparison} onDetach={() => change({ comparison: null })} />
        )}
        <FreezeWarning siteUid={siteUid} />
        {kind === 'local_suburb' && (
          <Banner tone="warn" icon={ShieldCheck}>
            Anti-Doorway Gate: suburb pages require local proof-of-work for the target locality in Settings ›
            Facts, proof and decisions.
          </Banner>
        )}
        <div className={styles.fields}>
          <TextField
            label="Work Order Title"
            placeholder="e.g. Refresh emergency plumbing title, H1 & FAQ schema"
            required
            autoFocus
            {...field('title')}
          />
          <SelectField
            label="Kind & Versioned Playbook"
            options={KIND_OPTIONS}
            value={kind}
            onChange={(next) => change({ kind: next, playbookSlug: DEFAULT_PLAYBOOKS[next] })}
          />
          <TextField
            label="Target Locality (optional — checked for local suburb proof)"
            placeholder="e.g. Fremantle"
            {...field('locality')}
          />
          <TextField label="Playbook Slug" mono spellCheck={false} {...field('playbookSlug')} />
        </div>
        <div className={styles.texts}>
          <TextAreaField
            label="Target URLs (one per line or comma-separated)"
            placeholder={'/services/hot-water/\n/services/blocked-drains/'}
            mono
            spellCheck={false}
            required
            readOnly={comparison !== null}
            {...field('targets')}
          />
          <TextAreaField
            label="Operator Brief & Constraints (optional)"
            placeholder="Notes, target query evidence, or acceptance constraints…"
            {...field('brief')}
          />
          <ScopeGlobsField id="wo-scope" {...field('paths')} />
        </div>
        <footer>
          {!comparison && (
            <Checkbox
              label="Override active route freeze (urgent technical repair only)"
              checked={order.overridesFreeze}
              onChange={(overridesFreeze) => change({ overridesFreeze })}
            />
          )}
          <Button data-offline-ok="" onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" look="primary" disabled={act.isBusy && 'The Work Order is being created.'}>
            {act.isBusy ? 'Creating…' : 'Create Work Order (US$0)'}
          </Button>
        </footer>
      </form>
    </Panel>
  );
}

function FreezeWarning({ siteUid }: { siteUid: string }) {
  // Undefined until the releases are there, so no banner doesn't prove that there is no freeze.
  // What counts is `heldByFreeze` in the answer to the create call.
  const freeze = useReleases(siteUid).data?.activeFreeze;
  if (!freeze?.active) return null;
  return (
    <Banner tone="warn" icon={Snowflake}>
      Pages are frozen{' '}
      {freeze.until && (
        <>
          until <b className="strong">{formatCalendarDate(freeze.until)}</b>{' '}
        </>
      )}
      while the last release is measured. Work orders for those pages go to the{' '}
      <b className="strong">Held (Freeze)</b> lane unless you override the freeze below.
    </Banner>
  );
}

interface SavedComparisonProps {
  /**
   * The form tests for null before it mounts this, so the figures can be read without a check.
   */
  comparison: NonNullable<NewOrder['comparison']>;
  /**
   * Sets the draft's comparison to null, which makes the target URLs editable and brings back the
   * freeze override. The URLs themselves stay.
   */
  onDetach: () => void;
}

/**
 * Shows the clicks and dates that the draft carries and fetches nothing, so they stay as they were
 * saved while the form is open.
 */
function SavedComparison({ comparison, onDetach }: SavedComparisonProps) {
  const days = (start: string, end: string) => `${formatCalendarDate(start)} – ${formatCalendarDate(end)}`;
  const { path, preClicks, postClicks, preStart, preEnd, postStart, postEnd } = comparison;
  return (
    <section className={styles.comparison} aria-label="Saved page comparison">
      <div>
        <p className="strong">Google clicks · All countries · {path}</p>
        <p className="num">
          {formatInt(preClicks)} → {formatInt(postClicks)} clicks · {days(preStart, preEnd)} vs{' '}
          {days(postStart, postEnd)} (Pacific time)
        </p>
        <p className="small muted">Keep this URL to attach the comparison to the verification trail.</p>
      </div>
      <Button size="small" data-offline-ok="" onClick={onDetach}>
        Detach comparison
      </Button>
    </section>
  );
}
