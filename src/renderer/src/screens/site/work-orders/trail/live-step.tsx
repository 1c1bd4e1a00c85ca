/*
 * Lists an order's live pages and lets the user check them one by one. The list works out whether
 * checks are open at all and which page comes next; each page's form holds its own typed
 * expectations and passes them up, where the list adds the page's address and calls the parent.
 * Results are not kept here: they arrive with a new order.
 */
import { Check, CircleDashed, CircleX } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import styles from './live-step.module.css';

type LivePage = TrailOrder['live'][number];
/** What the page has to show, for the check to prove anything */
export type Expected = Partial<Record<'expectedH1' | 'expectedCanonical', string>>;

interface LiveStepProps {
  order: TrailOrder;
  disabled: boolean;
  /** What is being recorded: this page's address, when it is looked at */
  pending: string | null;
  /**
   * Receives the page's address and the trimmed values it requires, an empty object if it requires
   * none.
   */
  onCheck: (url: string, expected: Expected) => void;
}

/** Whether visitors see the change, page by page. */
export function LiveStep({ order, disabled, pending, onCheck }: LiveStepProps) {
  const { deployment, live, stage } = order;
  // The first page in list order that has not passed, failed ones included. With passed, failed,
  // pending it is the second. Once each has passed it is undefined, equals no page, and no button
  // is highlighted.
  const next = live.find(({ state }) => state !== 'passed');
  // A check needs a confirmed deployment, and is closed while the order is blocked or after
  // sign-off. Pages then still show their results, but without fields or button.
  const canCheck = deployment !== null && stage !== 'blocked' && stage !== 'signed';
  return (
    <>
      <h3 className="head">Live page checks</h3>
      <p className="muted">
        {deployment
          ? 'Each check visits one public URL and saves the result. No Search Console inspection is scheduled.'
          : 'Confirm deployment before checking the live site.'}
      </p>
      {live.length === 0 && <p>No eligible URLs on this work order.</p>}
      {live.map((page) => (
        <PageCheck
          key={page.url}
          page={page}
          disabled={disabled}
          pending={pending === page.url}
          canCheck={canCheck}
          isNext={page === next}
          onCheck={(expected) => onCheck(page.url, expected)}
        />
      ))}
    </>
  );
}

/**
 * Sign is capitalised because JSX treats a lower-case tag as an HTML element, not as a component.
 */
const STATES = {
  passed: { Sign: Check, word: 'Passed' },
  failed: { Sign: CircleX, word: 'Failed' },
  pending: { Sign: CircleDashed, word: 'Pending' },
};

interface PageCheckProps {
  page: LivePage;
  disabled: boolean;
  pending: boolean;
  canCheck: boolean;
  /** The order waits for this one. */
  isNext: boolean;
  onCheck: (expected: Expected) => void;
}

function PageCheck({ page, disabled, pending, canCheck, isNext, onCheck }: PageCheckProps) {
  // A page without requiredExpectations counts as requiring nothing; the default spares the code
  // below a test for undefined.
  const { url, path, state, checkedAt, failedChecks, requiredExpectations = [] } = page;
  // Belongs to one page's form. The list keys forms by url, so typed text survives a refreshed
  // order as long as the page stays in it.
  const [typed, setTyped] = useState({ expectedH1: '', expectedCanonical: '' });
  const { Sign, word } = STATES[state];
  // Holds the required keys and no others. If only expectedH1 is required and " Prices " was
  // typed, this is { expectedH1: "Prices" }.
  const expected: Expected = Object.fromEntries(requiredExpectations.map((key) => [key, typed[key].trim()]));
  // Blank or all-space answers trim to an empty string and keep the button disabled. With nothing
  // required, every() over an empty list is true, so the page is ready at once.
  const isReady = !disabled && Object.values(expected).every(Boolean);
  const field = (key: keyof typeof typed) => ({
    required: true,
    disabled,
    value: typed[key],
    // Copies the other field along, as setting state replaces the whole object.
    onChange: (value: string) => setTyped({ ...typed, [key]: value }),
  });
  // Repeats the button's conditions, so that submitting the form by another way, such as the Enter
  // key, cannot start a check that the button would refuse.
  function submit(event: FormEvent) {
    event.preventDefault();
    if (canCheck && isReady) onCheck(expected);
  }
  // Failed checks pass through a Set because their text serves as the React key and must not
  // repeat. Spreading false adds no props, so pages that are not next keep the button's default
  // look.
  return (
    <form className={styles.page} data-state={state} aria-label={`Live check for ${path}`} onSubmit={submit}>
      <Sign />
      <div>
        <p className="mono" dir="ltr">
          {url}
        </p>
        <p className="small muted">
          {word}
          {checkedAt && ` · ${formatTimestamp(checkedAt)}`}
        </p>
        {[...new Set(failedChecks)].map((check) => (
          <p key={check} className="small down">
            {check}
          </p>
        ))}
        {canCheck && requiredExpectations.includes('expectedH1') && (
          <TextField label="Original expected heading text" {...field('expectedH1')} />
        )}
        {canCheck && requiredExpectations.includes('expectedCanonical') && (
          <TextField
            label="Original expected canonical URL"
            type="url"
            mono
            {...field('expectedCanonical')}
          />
        )}
      </div>
      {canCheck && (
        <Button
          type="submit"
          size="small"
          {...(isNext && { look: 'primary' })}
          aria-label={`Check ${url}`}
          disabled={!isReady}
        >
          {pending ? 'Checking…' : state === 'pending' ? 'Check live page' : 'Check again'}
        </Button>
      )}
    </form>
  );
}
