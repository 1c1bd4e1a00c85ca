/*
 * Draws the buttons under a step: back, skip and forward, or finish on the last step. The
 * neighbours come from the order of SETUP_STEP_IDS, and the step's state decides what is passed to
 * move.
 */
import { ArrowLeft } from 'lucide-react';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import { SETUP_STEP_IDS } from '#shared/setup/setup-steps.ts';
import { Button } from '../../components/pieces/button.tsx';
import styles from './setup-screen.module.css';
import type { Guide } from './use-guide.ts';

/** The way back, and the way on with or without what the step is for. */
export function StepFoot({ guide }: { guide: Guide }) {
  const { step, states, siteList, move } = guide;
  const at = SETUP_STEP_IDS.indexOf(step);
  // The assertion holds because SetupScreen leaves the foot out on 'welcome', the step that leads
  // in. For the first id this would be undefined.
  const last = SETUP_STEP_IDS[at - 1]!;
  // Undefined on the last step, which then gets Finish instead.
  const next = SETUP_STEP_IDS[at + 1];
  const isDone = states[step] === 'done';
  // Only the site step changes its label, and it has no separate skip button: with no sites the
  // forward button itself reads 'Skip this step'.
  const forward = step !== 'site' ? 'Continue' : siteList.count ? 'Continue setup' : 'Skip this step';
  return (
    <footer className={styles.foot}>
      <Button look="quiet" icon={ArrowLeft} tip={SETUP_STEP_TITLES[last]} onClick={() => move(last)}>
        Back
      </Button>
      {next ? (
        <>
          {step !== 'site' && !isDone && (
            <Button look="quiet" onClick={() => move(next, 'skipped')}>
              Skip this step
            </Button>
          )}
          <Button
            tip={`Next step: ${SETUP_STEP_TITLES[next]}`}
            onClick={() => move(next, isDone ? 'done' : 'skipped')}
          >
            {forward}
          </Button>
        </>
      ) : (
        <Button look="primary" onClick={guide.finish}>
          Finish
        </Button>
      )}
    </footer>
  );
}
