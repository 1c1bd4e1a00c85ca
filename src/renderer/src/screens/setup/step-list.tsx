/*
 * Draws the steps as a numbered list of buttons, marks the current one and reports a click through
 * onSelect. It keeps no state: the current step and the state of each come from the caller.
 */
import { Check } from 'lucide-react';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import { SETUP_STEP_IDS, type SetupStepId } from '#shared/setup/setup-steps.ts';
import { tip } from '../../components/pieces/tip.ts';
import type { StepState } from './progress/step-state.ts';
import styles from './step-list.module.css';

/**
 * Steps without an entry fall back to their full title. Both forms are in the markup, each with
 * its own class.
 */
const SHORT_STEP_TITLES: Readonly<Partial<Record<SetupStepId, string>>> = {
  site: 'Site',
  service: 'Service',
  keys: 'Keys',
};
/**
 * Typed over every StepState, so a new state does not compile until it has a label here.
 */
const STEP_STATE_LABEL: Readonly<Record<StepState, string>> = {
  done: 'Done',
  skipped: 'Skipped',
  todo: 'To do',
  unknown: 'Not checked',
};

interface StepListProps {
  current: SetupStepId;
  states: Readonly<Record<SetupStepId, StepState>>;
  onSelect: (step: SetupStepId) => void;
}

/** All steps and how they stand. They stand on the rule, as the lenses of a site do. */
export function StepList({ current, states, onSelect }: StepListProps) {
  return (
    <nav className={styles.steps} aria-label="Setup steps">
      <ol>
        {SETUP_STEP_IDS.map((step, index) => {
          // 'done' is both a step id and a step state in this loop: the id leaves out the word,
          // the state swaps the number for a check mark.
          const title = SETUP_STEP_TITLES[step];
          // The first and the last only lead in and out.
          const word = step === 'welcome' || step === 'done' ? null : STEP_STATE_LABEL[states[step]];
          // Serves as the button's accessible name, replacing its visible text, and as its tip.
          // The third step, if skipped, reads '3. <title>, Skipped'; the first and last end after
          // the title.
          const name = `${index + 1}. ${title}${word ? `, ${word}` : ''}`;
          return (
            <li key={step}>
              <button
                type="button"
                aria-label={name}
                aria-current={step === current ? 'step' : undefined}
                {...tip(name, name)}
                onClick={() => onSelect(step)}
              >
                <span className={styles.at}>{states[step] === 'done' ? <Check /> : index + 1}</span>
                <span className={styles.name}>{title}</span>
                <span className={styles.short}>{SHORT_STEP_TITLES[step] ?? title}</span>
                {word && <span className={styles.word}>{word}</span>}
              </button>
            </li>
          );
        })}
      </ol>
    </nav>
  );
}
