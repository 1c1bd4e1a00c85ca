/*
 * Lays out the teardown form and, once a price has come back, the panel that confirms it.
 * Submitting only asks for a price through runDryRun; the paid run starts from TeardownPrice. All
 * form state lives in the teardown object handed in, which is spread into the parts so that each
 * takes what it needs. An edit in any of them clears the price and so removes the panel.
 */
import { type FormEvent, useRef } from 'react';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { Checks } from './checks.tsx';
import { MapsCoverage } from './maps-coverage.tsx';
import { TargetFields } from './target-fields.tsx';
import styles from './teardown-form.module.css';
import { TeardownPrice } from './teardown-price.tsx';
import type { Teardown } from './use-teardown.ts';

interface TeardownFormProps {
  teardown: Teardown;
  /**
   * Only the wording and controls in Checks use this one. includePaid comes from the value given
   * to useTeardown, so the caller must pass the same value to both.
   */
  dfsConfigured: boolean | undefined;
  /** Whether that could not be read. */
  isUnread: boolean;
  onOpenSpendSettings?: (() => void) | undefined;
}

/** Prepares a look at somebody's site. Nothing starts before its price has been shown and confirmed. */
export function TeardownForm({ teardown, ...login }: TeardownFormProps) {
  const { price, includePaid, isPricing, isLocked } = teardown;
  // What had the focus is locked for a moment, or gone with the price.
  const submitButton = useRef<HTMLButtonElement>(null);
  // Passed as a function because the ref is still null during the first render; the button is
  // looked up when it is needed.
  const keptFocus = useKeptFocus(() => submitButton.current);

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page in place of the
    // window's content.
    event.preventDefault();
    // Not awaited: the answer arrives as teardown.price on a later render.
    void teardown.runDryRun();
  }
  // The disabled fieldset locks every control inside it while a price is fetched or confirmed.
  // TeardownPrice stands outside it, or its own buttons would be locked during the confirmation.
  // Its key is the preview's id, so a new preview starts with a fresh panel.
  return (
    <Section title="New prospect teardown" {...keptFocus}>
      <form aria-label="New prospect teardown" onSubmit={submit}>
        <fieldset className={styles.form} disabled={isLocked}>
          <div className={styles.fields}>
            <TargetFields {...teardown} />
            {includePaid && <MapsCoverage {...teardown} />}
          </div>
          <Checks {...teardown} {...login} />
          <footer className={styles.foot}>
            <p className="muted">
              {includePaid
                ? 'Previewing is free. DataForSEO only receives your request after you confirm the price.'
                : 'The free look costs US$0. No checks go to DataForSEO.'}
            </p>
            <Button ref={submitButton} type="submit" look={price ? undefined : 'primary'} arrow>
              {isPricing ? 'Checking the price…' : 'Preview the price (US$0)'}
            </Button>
          </footer>
        </fieldset>
      </form>
      {price && <TeardownPrice key={price.preview?.previewId} teardown={teardown} price={price} />}
    </Section>
  );
}
