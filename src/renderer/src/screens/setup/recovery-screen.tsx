import type { RecoveryStatus } from '#bridge/records/recovery-status.ts';
import { Button } from '../../components/pieces/button.tsx';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { Section } from '../../components/pieces/section.tsx';

interface RecoveryScreenProps {
  status: RecoveryStatus;
  /** The service is back. */
  onRecovered: () => void;
  /** Something was tried, and the service is still away. */
  onRefresh: () => void;
}

/** Stands in place of the whole window while its data can't be opened. */
export function RecoveryScreen({ status: { problem, daemonMessage }, onRefresh }: RecoveryScreenProps) {
  return (
    <>
      <ScreenHead title={problem?.title ?? 'The data could not be opened'} />
      <Section title="What can be done" actions={<Button onClick={onRefresh}>Check again</Button>}>
        <p className="prose">{problem?.summary ?? daemonMessage}</p>
        <ul>
          {problem?.choices.map(({ id, label, command }) => (
            <li key={id}>
              {label} {command && <span className="mono">{command}</span>}
            </li>
          ))}
        </ul>
      </Section>
    </>
  );
}
