/*
 * Closes the guide with two lists: what is ready, and what is still open. isReady alone decides
 * which list an item falls into, so each item stands in exactly one. An open item offers a button
 * to the place outside the guide where it can be finished, and a link back to its step. The
 * recorded answers only add the word 'skipped'.
 */
import { Check, Minus } from 'lucide-react';
import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import type { ChecklistItem } from '#shared/setup/setup-checklist.ts';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import type { SetupStepId } from '#shared/setup/setup-steps.ts';
import { Button, LinkButton } from '../../../components/pieces/button.tsx';
import { isReady } from '../progress/step-state.ts';
import type { GuidePlace } from '../use-guide.ts';
import styles from './done-step.module.css';

interface DoneStepProps {
  /** In the order of their steps. */
  items: readonly ChecklistItem[];
  /**
   * What was answered for each step. It does not move an item between the lists: an item that is
   * ready counts as set up even if its step was skipped.
   */
  answers: SetupProgress['steps'];
  /**
   * Leaves for a place outside the steps, as named in WAYS.
   */
  onGoTo: (place: GuidePlace) => void;
  /**
   * Goes back to a step inside the guide.
   */
  onStep: (step: SetupStepId) => void;
}

/** Where each item is finished outside the guide, and the words on the way there. */
const WAYS: Readonly<Record<ChecklistItem['id'], [GuidePlace, string]>> = {
  site: ['portfolio', 'Add a site'],
  service: ['about', 'Turn on the background service'],
  google: ['connections', 'Sign in to Google'],
  pagespeed: ['connections', 'Save a PageSpeed Insights key'],
  dataforseo: ['spend', 'Save a DataForSEO login'],
  backup: ['data', 'Set up the nightly backup'],
};

/** What is set up and what isn't, each with a way to finish it. */
export function DoneStep({ items, answers, onGoTo, onStep }: DoneStepProps) {
  // Both filters use the same test, one negated, and keep the order of items. That order matters
  // below: the link back to a step is drawn only when the item before it in this list has another
  // step, so items of one step must stand next to each other.
  const ready = items.filter(isReady);
  const left = items.filter((item) => !isReady(item));
  return (
    <>
      <section className={styles.list}>
        <h3 className="head">Set up</h3>
        {ready.length === 0 ? (
          <p>Nothing yet.</p>
        ) : (
          <ul aria-label="Set up">
            {ready.map(({ id, label, detail }) => (
              <li key={id}>
                <Check />
                <div>
                  <b className="strong">{label}</b>
                  <p className="muted">{detail}</p>
                </div>
              </li>
            ))}
          </ul>
        )}
      </section>
      <section className={styles.list}>
        <h3 className="head">Skipped or not set up</h3>
        {left.length === 0 ? (
          <p>Nothing: everything is set up.</p>
        ) : (
          <ul aria-label="Skipped or not set up" data-open="">
            {left.map(({ id, label, detail, step, where }, index) => {
              // Typed by item id, so the lookup has an entry for every item. For the first item,
              // the look at index - 1 further down finds undefined, which differs from any step,
              // so its link is drawn. If 'pagespeed' and 'dataforseo' are both open and share a
              // step, only the first of them gets the link.
              const [place, action] = WAYS[id];
              return (
                <li key={id}>
                  <Minus />
                  <div>
                    <b className="strong">{label}</b>
                    <p className="muted">
                      {detail}
                      {answers[step] === 'skipped' && ' (skipped)'}
                    </p>
                  </div>
                  <div className={styles.ways}>
                    <Button size="small" onClick={() => onGoTo(place)}>
                      {action}
                    </Button>
                    <span className="small muted">in {where}</span>
                    {/* Once for a step with several. */}
                    {left[index - 1]?.step !== step && (
                      <span className="small">
                        <LinkButton onClick={() => onStep(step)}>
                          Back to the {SETUP_STEP_TITLES[step]} step
                        </LinkButton>
                      </span>
                    )}
                  </div>
                </li>
              );
            })}
          </ul>
        )}
      </section>
    </>
  );
}
