import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import styles from './disclosure.module.css';

interface DisclosureProps extends ComponentProps<'details'> {
  summary: ReactNode;
}

/** Details for those who ask for them. Closed at first, unless `open` is given. */
export function Disclosure({ summary, children, className, ...props }: DisclosureProps) {
  return (
    <details className={`${styles.disclosure} ${className ?? ''}`} {...props}>
      <summary>
        {summary}
        <ChevronDown />
      </summary>
      {children}
    </details>
  );
}
