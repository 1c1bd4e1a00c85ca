import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';

interface RetryBannerProps {
  tone?: 'warn' | 'fail';
  /** The words on the button */
  retry: string;
  onRetry: () => void;
  children: ReactNode;
}

/** Something that a report needs isn't known for certain, and can be read again. */
export function RetryBanner({ tone = 'warn', retry, onRetry, children }: RetryBannerProps) {
  return (
    <Banner
      tone={tone}
      actions={
        <Button size="small" icon={RefreshCw} onClick={onRetry}>
          {retry}
        </Button>
      }
    >
      {children}
    </Banner>
  );
}
