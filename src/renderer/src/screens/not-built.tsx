import type { ReactNode } from 'react';
import { ScreenHead } from '../components/pieces/screen-head.tsx';
import { Section } from '../components/pieces/section.tsx';
import { EmptyState } from '../components/pieces/section-state.tsx';

interface NotBuiltProps {
  title: string;
  /** "What needs you across every site" */
  what: string;
  action?: ReactNode;
}

/** Stands in for a screen that the window doesn't have yet. */
export function NotBuilt({ title, what, action }: NotBuiltProps) {
  return (
    <>
      <ScreenHead title={title} />
      <Section title="Not built yet">
        <EmptyState title={`This version has no ${title} screen.`} action={action}>
          {what} will stand here.
        </EmptyState>
      </Section>
    </>
  );
}
