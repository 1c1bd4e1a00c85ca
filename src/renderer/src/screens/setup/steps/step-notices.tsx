/*
 * Gives the setup steps a shared wording for settings that are still being read or could not be
 * read.
 */
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';

interface StepUnreadableProps {
  /** "your sites" */
  what: string;
  /**
   * Stands between a colon and 'Try again', so it should be a full sentence with its own full
   * stop.
   */
  message: string;
  onRetry: () => void;
}

export function StepUnreadable({ what, message, onRetry }: StepUnreadableProps) {
  return (
    <UnreadBanner retry="Try again" onRetry={onRetry}>
      Could not read {what}: {message} Try again, or skip this step and finish it later.
    </UnreadBanner>
  );
}

export function StepLoading({ what }: { what: string }) {
  return (
    <p role="status" className="muted">
      Reading {what}…
    </p>
  );
}
