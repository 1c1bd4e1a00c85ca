/*
 * Opens the guide with a greeting, the ways to begin, the folder the data is kept in and a list of
 * what leaves the computer. Start leads to the site step, and a further button to the shortcut if
 * there is one. The demo opens in the browser through app.openExternal. The folder comes from
 * app.status and may arrive after the first render, so the page does not wait for it.
 */
import { ExternalLink, HardDrive } from 'lucide-react';
import type { RefObject } from 'react';
import { DEMO_ADDRESS, PRODUCT_NAME } from '#shared/brand.ts';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import type { SetupStepId } from '#shared/setup/setup-steps.ts';
import { useNotices } from '../../../acts/notices.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { BrandMark } from '../../../components/pieces/brand.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';
import styles from './welcome-step.module.css';

interface WelcomeStepProps {
  /**
   * Owned by SetupScreen, which focuses it after a change of step. It must be attached to the
   * heading here, because SetupScreen draws none for this step.
   */
  heading: RefObject<HTMLHeadingElement | null>;
  /** Where there is something left to do, unless that is the next step. */
  shortcut: SetupStepId | null;
  /**
   * Gets the step to open: 'site' from Start, or the shortcut. StepBody hands it on to guide.move
   * together with 'done'.
   */
  onStart: (step: SetupStepId) => void;
}

/** What leaves the computer, and when. */
const LEAVES = [
  ['Your websites', 'Pages are requested as a visitor’s browser would.'],
  [
    'Other public pages',
    'Those of rivals, business directories and prospects, where you have them compared or looked at.',
  ],
  [
    'Google',
    'Sign-in, Search Console, Analytics, Business Profile and PageSpeed Insights, only after you connect them here or in Settings. Before that it is only asked whether this computer is online, and for the time.',
  ],
  ['DataForSEO', 'Only after you add a login, and only within your spend limits.'],
  [
    'Your own places',
    'Where you publish clients’ reports, GitHub or wherever else your code is kept, the Worker that takes enquiries, and the webhook for alerts, only if you add them.',
  ],
  ['Other services', 'Bing Webmaster Tools, ABN Lookup and Apple’s App Store lookup, only if you add them.'],
  ['Coding agents', 'One that you connect may send what it reads here to its maker.'],
] as const;

/** One thing to do, and what a careful owner wants to know first. */
export function WelcomeStep({ heading, shortcut, onStart }: WelcomeStepProps) {
  const notices = useNotices();
  // Undefined until the call has answered, and the section below then shows a sentence in place of
  // the path.
  const dataDir = useCall('app.status', {}).data?.dataDir;

  function openDemo() {
    // Nothing awaits this call, so the rejection is caught here. The notice spells out the
    // address, which lets the user open the demo by hand.
    invoke('app.openExternal', { url: DEMO_ADDRESS }).catch(() =>
      notices.fail(`Open ${DEMO_ADDRESS} in your browser to try the demo.`),
    );
  }
  // The shortcut 'done' means that no step is left open, so its button reads 'Review setup'. Any
  // other shortcut is named by its step title, and null draws no third button.
  return (
    <>
      <BrandMark size={64} />
      <h2 ref={heading} tabIndex={-1} className={`ask ${styles.hello}`}>
        Welcome
      </h2>
      <p className={styles.lede}>
        Check your home page first, then connect Google to see which pages lost clicks. Or explore two
        fictional sites in your browser.
      </p>
      <div className={styles.ways}>
        <Button look="primary" onClick={() => onStart('site')}>
          Start
        </Button>
        <Button onClick={openDemo}>
          Try the browser demo <ExternalLink />
        </Button>
        {shortcut && (
          <Button onClick={() => onStart(shortcut)}>
            {shortcut === 'done' ? 'Review setup' : `Jump to ${SETUP_STEP_TITLES[shortcut]}`}
          </Button>
        )}
      </div>
      <section className={styles.kept}>
        <HardDrive />
        <div>
          <h3 className="strong">{PRODUCT_NAME} stores your data on this computer</h3>
          {dataDir ? (
            <p className="mono">{dataDir}</p>
          ) : (
            <p className="muted">The folder could not be read yet (the engine is still starting).</p>
          )}
        </div>
      </section>
      <Disclosure
        className={styles.leaves}
        summary={
          <span>
            <b className="strong">What leaves this computer</b> Visits to public pages, and the services you
            connect. No usage statistics or crash reports.
          </span>
        }
      >
        <dl>
          {LEAVES.map(([who, what]) => (
            <div key={who}>
              <dt>{who}</dt>
              <dd>{what}</dd>
            </div>
          ))}
        </dl>
        <p className="muted">
          Nothing else leaves this computer. {PRODUCT_NAME} does not require an account.
        </p>
      </Disclosure>
    </>
  );
}
