import type { ReactNode } from 'react';
import { inWords } from '../../bridge/in-words.ts';
import { Button } from './button.tsx';
import styles from './state.module.css';

interface EmptyStateProps {
  /** "No releases logged yet" */
  title: string;
  /** What will stand here. */
  children?: ReactNode;
  /** The one thing that brings it. */
  action?: ReactNode;
}

/** Stands where a section has nothing to show yet. */
export function EmptyState({ title, children, action }: EmptyStateProps) {
  // Without anything below it, the title is all there is to read, and heads nothing.
  const Title = children ? 'h3' : 'p';
  return (
    <div className={styles.state}>
      <Title className="strong">{title}</Title>
      {children && <div className="muted">{children}</div>}
      {action}
    </div>
  );
}

interface FailedStateProps {
  /** "The release log could not be read" */
  title: string;
  error: { message: string; next?: string };
  onRetry(): void;
}

/** Stands where something could not be read: what happened, and the next step. */
export function FailedState({ title, error, onRetry }: FailedStateProps) {
  return (
    <div role="alert">
      <EmptyState
        title={title}
        action={
          <Button size="small" onClick={onRetry}>
            Try again
          </Button>
        }
      >
        {inWords(error)}
      </EmptyState>
    </div>
  );
}
