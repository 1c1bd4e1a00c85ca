import type { ReactNode } from 'react';
import { Banner } from './banner.tsx';
import { Button } from './button.tsx';

interface UnreadBannerProps {
  /** The words on the button. */
  retry: 'Retry' | 'Try again';
  onRetry: () => void;
  children: ReactNode;
}

/** Tells what could not be read, with a button to read it again. */
export function UnreadBanner({ retry, onRetry, children }: UnreadBannerProps) {
  return (
    <Banner
      tone="fail"
      actions={
        <Button size="small" onClick={onRetry}>
          {retry}
        </Button>
      }
    >
      {children}
    </Banner>
  );
}
