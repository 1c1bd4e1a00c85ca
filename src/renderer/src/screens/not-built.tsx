import { ScreenHead } from '../components/pieces/screen-head.tsx';
import { Section } from '../components/pieces/section.tsx';
import { EmptyState } from '../components/pieces/section-state.tsx';

const SCREENS = {
  inbox: { title: 'Inbox', what: 'What needs you across every site' },
  site: { title: 'Site', what: 'One site over time, with its releases, searches and work orders,' },
  prospects: { title: 'Prospects', what: 'Audits of sites that you do not manage yet' },
  settings: { title: 'Settings', what: 'Sign-ins, spend limits, backups and the settings of each site' },
};

/** Stands in for a screen that the window doesn't have yet. */
export function NotBuilt({ destination }: { destination: keyof typeof SCREENS }) {
  const { title, what } = SCREENS[destination];
  return (
    <>
      <ScreenHead title={title} />
      <Section title="Not built yet">
        <EmptyState title={`This version has no ${title} screen.`}>{what} will stand here.</EmptyState>
      </Section>
    </>
  );
}
