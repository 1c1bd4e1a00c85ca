import { desktopTestSentence } from '#shared/desktop-test-sentence.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import styles from './alerts-group.module.css';

interface DesktopTestProps {
  /** What is known of the system's notifications */
  detail: string;
  disabled: boolean;
  onTested: () => void;
}

/** Whether notifications can show here, and a way to see for oneself. */
export function DesktopTest({ detail, disabled, onTested }: DesktopTestProps) {
  const notices = useNotices();
  const { run, isBusy } = useAct('The test notification could not be sent.');

  async function sendDesktopTest() {
    notices.clear('notice');
    await run(async () => {
      const { tone, text } = desktopTestSentence(await invoke('alerts.testDesktop'));
      if (tone === 'fail') notices.fail(text);
      else notices.tell(text, tone === 'warn' ? { tone } : {});
      // The system may have said more of itself by now.
      onTested();
    });
  }
  return (
    <div className={styles.desktop}>
      <p className="muted prose">{detail}</p>
      <Button disabled={isBusy || disabled} onClick={sendDesktopTest}>
        {isBusy ? 'Sending…' : 'Send a Test Notification'}
      </Button>
    </div>
  );
}
