import { UnreadBanner } from '../../components/pieces/unread-banner.tsx';

interface LensErrorProps {
  /** "the release log" */
  what: string;
  message: string;
  onRetry: () => void;
}

/** Stands in the one card or lens that could not be read. The others go on. */
export function LensError({ what, message, onRetry }: LensErrorProps) {
  return (
    <UnreadBanner retry="Try again" onRetry={onRetry}>
      Could not load {what}: {message}
    </UnreadBanner>
  );
}
