/*
 * Shows the field for writing a hypothesis and decides whether it can be saved. It holds no state:
 * the draft comes in as a prop, each edit goes out through onChange, and the parent does the
 * saving and closing.
 */
import type { FormEvent } from 'react';
import { Button } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import type { HypothesisDraft } from './experiment-rules.ts';
import styles from './site-experiments.module.css';

interface HypothesisFormProps {
  draft: HypothesisDraft;
  saved: string | null;
  /** Something else has been saved since the draft was begun. */
  hasChanged: boolean;
  /**
   * Stops saving for reasons outside the text, while the field stays open for typing unless a save
   * is running.
   */
  cannotSave: boolean;
  isSaving: boolean;
  onChange(text: string): void;
  onSave(): void;
  onCancel(): void;
}

/**
 * Limits the text as typed, spaces at the ends included, since trimming comes later.
 */
const MOST_CHARACTERS = 500;

export function HypothesisForm(props: HypothesisFormProps) {
  const { draft, saved, hasChanged, cannotSave, isSaving, onChange, onSave, onCancel } = props;
  // Used for the checks only; the field keeps the untrimmed draft, or a space typed between two
  // words would vanish at once.
  const text = draft.text.trim();
  // Blank text and text equal to what is saved are both refused, so adding only a trailing space
  // to a saved hypothesis leaves the button disabled.
  const disabled = cannotSave || hasChanged || text === '' || text === saved;

  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Repeats the button's condition, so that no other way of submitting the form gets past it.
    if (!disabled) onSave();
  }
  return (
    <Panel className={styles.panel}>
      <form aria-label="Hypothesis" className={styles.form} onSubmit={save}>
        <TextAreaField
          label="What do you expect to change?"
          placeholder="A clearer services title should lift clicks for this page."
          rows={2}
          maxLength={MOST_CHARACTERS}
          required
          autoFocus
          disabled={isSaving}
          value={draft.text}
          onChange={onChange}
        />
        {hasChanged && (
          <p role="alert" className="down">
            The saved experiment changed. Copy any text you want to keep and cancel to reload it.
          </p>
        )}
        <div>
          <Button type="submit" disabled={disabled}>
            Save hypothesis
          </Button>
          <Button look="quiet" data-offline-ok="" disabled={isSaving} onClick={onCancel}>
            Cancel
          </Button>
        </div>
      </form>
    </Panel>
  );
}
