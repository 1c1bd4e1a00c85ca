import { Section } from '../../../components/pieces/section.tsx';

/** Holds the place of a section that the window doesn't have yet. */
export function notBuilt(title: string, what: string) {
  return function UnbuiltSection() {
    return (
      <Section title={title}>
        <p className="muted">Not built yet. {what} will stand here.</p>
      </Section>
    );
  };
}
