/*
 * Puts together the settings group for appearance, the setup guide, the background service and the
 * licences. It takes onOpenSetup for its own button and hands the remaining props to
 * AppearanceCard. The other cards get no props; ServiceCard and LicencesCard load what they show
 * themselves, so either can still be waiting while the rest is complete.
 */
import { ListChecks } from 'lucide-react';
import { BackgroundServiceCard } from '../../../components/login-service/background-service-card.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import type { GroupProps } from '../group-components.ts';
import { AppearanceCard } from './appearance-card.tsx';
import { LicencesCard } from './licences-card.tsx';
import { ServiceCard } from './service-card.tsx';

/** How the application looks, what runs behind it, and whose work it contains. */
export function AboutGroup({ onOpenSetup, ...theme }: GroupProps) {
  return (
    <>
      <AppearanceCard {...theme} />
      <Section
        level={3}
        aria-label="Setup guide"
        title="Setup guide"
        actions={
          <Button icon={ListChecks} data-offline-ok="" onClick={onOpenSetup}>
            Open the setup guide
          </Button>
        }
      >
        <p className="muted prose">
          The steps of the first launch: the login service, Google, keys, a first site and backups. Anything
          already set up shows as done.
        </p>
      </Section>
      <ServiceCard />
      <BackgroundServiceCard />
      <LicencesCard />
    </>
  );
}
