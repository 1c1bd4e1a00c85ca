/*
 * Chooses the content for the guide's current step and wires it to the guide. Some steps get the
 * whole guide, others only a callback or two, and the backup step nothing.
 */
import type { RefObject } from 'react';
import { BackgroundServiceCard } from '../../components/login-service/background-service-card.tsx';
import { FirstSiteStep } from './first-site/first-site-step.tsx';
import { firstUnfinished } from './progress/step-state.ts';
import { BackupStep } from './steps/backup-step.tsx';
import { DoneStep } from './steps/done-step.tsx';
import { GoogleStep } from './steps/google-step.tsx';
import { KeysStep } from './steps/keys-step.tsx';
import styles from './steps/steps.module.css';
import { WelcomeStep } from './steps/welcome-step.tsx';
import type { Guide } from './use-guide.ts';

interface StepBodyProps {
  guide: Guide;
  /** Gets the keyboard when the step opens. */
  heading: RefObject<HTMLHeadingElement | null>;
}

/**
 * There is no default case: a step id without a case of its own would return undefined and leave
 * the body empty.
 */
export function StepBody({ guide, heading }: StepBodyProps) {
  switch (guide.step) {
    case 'welcome': {
      // 'site' becomes null because the Start button of WelcomeStep already goes there. If
      // 'google' is the first unfinished step, a second button leads straight to it.
      const unfinished = firstUnfinished(guide.states);
      return (
        <WelcomeStep
          heading={heading}
          shortcut={unfinished === 'site' ? null : unfinished}
          onStart={(step) => guide.move(step, 'done')}
        />
      );
    }
    case 'site':
      return <FirstSiteStep guide={guide} />;
    case 'service':
      return (
        <div className={styles.body}>
          <BackgroundServiceCard
            onAnswered={(answer) => {
              // Any other answer leaves the step's state as it was.
              if (answer === 'enabled') guide.mark('done');
            }}
          />
        </div>
      );
    case 'google':
      return <GoogleStep guide={guide} />;
    case 'keys':
      return <KeysStep onOpenSpend={() => guide.goTo('spend')} />;
    case 'backup':
      return <BackupStep />;
    case 'done':
      return (
        <DoneStep
          items={guide.items}
          answers={guide.progress.steps}
          onGoTo={guide.goTo}
          onStep={(step) => guide.move(step)}
        />
      );
  }
}
