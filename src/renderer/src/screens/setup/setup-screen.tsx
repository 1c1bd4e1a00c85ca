/*
 * Draws the setup guide around one current step: the head, the step list, the messages, the body
 * and the foot. useGuide holds the step and the ways to move, and the parts get the guide, or
 * pieces of it, from here. One heading ref is shared with StepBody, because the welcome step draws
 * its own heading while the other steps use the one below. The notice board is keyed by step, so a
 * move builds everything inside it anew.
 */
import { useEffect, useRef } from 'react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import { SETUP_STEP_IDS, type SetupStepId } from '#shared/setup/setup-steps.ts';
import { NoticeBoard } from '../../acts/notice-board.tsx';
import { useKeptFocus } from '../../components/keyboard/use-kept-focus.ts';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button } from '../../components/pieces/button.tsx';
import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import styles from './setup-screen.module.css';
import { StepBody } from './step-body.tsx';
import { StepFoot } from './step-foot.tsx';
import { StepList } from './step-list.tsx';
import { type GuideProps, useGuide } from './use-guide.ts';

/**
 * Steps that show the 'not answering' banner while phase is anything but 'online'. The banner only
 * informs: the step and its foot are still drawn. 'service' is not listed, so that step shows no
 * such banner.
 */
const NEEDS_SERVICE: readonly SetupStepId[] = ['site', 'google', 'keys', 'backup'];

/** Leads a new owner to a first check of their site, and through what can be connected. Every step can be left out. */
export function SetupScreen(props: GuideProps) {
  const guide = useGuide(props);
  const { step, phase, warning } = guide;
  // Points at the heading of the step now on screen, whether it is drawn here or by WelcomeStep.
  const heading = useRef<HTMLHeadingElement>(null);
  // The step seen by the last effect run. It is a ref because changing it must not cause a render.
  const lastStep = useRef(step);
  useEffect(() => {
    // Moves the keyboard to the new heading after a change of step, so that focus is not lost with
    // the old step's controls. On the first run both values are equal, so opening the guide does
    // not take the focus. preventScroll keeps the page where it is.
    if (step !== lastStep.current) heading.current?.focus({ preventScroll: true });
    lastStep.current = step;
  }, [step]);
  // Passed as a function, so the heading is looked up when it is needed. The element changes with
  // each step, and during the first render the ref is still null.
  const keptFocus = useKeptFocus(() => heading.current);

  return (
    <section aria-label="Setup guide" className={styles.guide}>
      <ScreenHead
        title={`Set up ${PRODUCT_NAME}`}
        note={
          <>
            <span className="num">
              Step {SETUP_STEP_IDS.indexOf(step) + 1} of {SETUP_STEP_IDS.length}
            </span>
            <span className={styles.aside}>You can skip any step and finish it later in Settings.</span>
          </>
        }
        actions={
          <>
            <Button
              look="quiet"
              tip="Resume at this step next time you open the app"
              onClick={guide.finishLater}
            >
              Finish later
            </Button>
            <Button
              look="quiet"
              tip="Only show the guide again when you open it from Settings or the command palette"
              onClick={guide.stopShowing}
            >
              Stop showing this guide
            </Button>
          </>
        }
      />
      <StepList current={step} states={guide.states} onSelect={(to) => guide.move(to)} />
      {/* What was said of one step is over with it. */}
      <NoticeBoard key={step}>
        <div className={styles.step} {...keptFocus}>
          {step !== 'welcome' && (
            <h2
              ref={heading}
              tabIndex={-1}
              // There the question stands below it.
              className={`${styles.heading} ${step === 'site' ? 'muted' : 'ask'}`}
            >
              {SETUP_STEP_TITLES[step]}
            </h2>
          )}
          <div className={styles.messages}>
            {warning && (
              <Banner tone="warn" role="alert">
                {warning}
              </Banner>
            )}
            <NoticeBanners />
            {phase !== 'online' && NEEDS_SERVICE.includes(step) && (
              <Banner tone="warn">
                The {PRODUCT_NAME} engine is not answering
                {phase === 'starting' && ' yet: it is still starting'}, so this step cannot be saved right
                now. Wait a moment, or skip it and finish it later in Settings.
              </Banner>
            )}
          </div>
          <StepBody guide={guide} heading={heading} />
          {step !== 'welcome' && <StepFoot guide={guide} />}
        </div>
      </NoticeBoard>
    </section>
  );
}
