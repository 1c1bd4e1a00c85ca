import { Activity, Binoculars, Inbox, type LucideIcon, Settings, Table2 } from 'lucide-react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { tip } from '../../components/pieces/tip.ts';
import styles from './left-rail.module.css';
import type { Destination } from '../whereabouts.ts';

interface LeftRailProps {
  destination: Destination;
  onSelectDestination: (destination: Destination) => void;
}

interface RailEntry {
  destination: Destination;
  name: string;
  tip?: string;
  icon: LucideIcon;
}

const MAIN: RailEntry[] = [
  { destination: 'inbox', name: 'Inbox', tip: 'Inbox: what needs you across every site', icon: Inbox },
  { destination: 'portfolio', name: 'Portfolio', tip: 'Portfolio: every site in one table', icon: Table2 },
  { destination: 'site', name: 'Site', tip: 'Site: one site over time', icon: Activity },
  {
    destination: 'prospects',
    name: 'Prospects',
    tip: 'Prospects: teardowns for sites you do not manage yet',
    icon: Binoculars,
  },
];

/** The way about the window. */
export function LeftRail({ destination, onSelectDestination }: LeftRailProps) {
  const entry = ({ icon: Icon, ...to }: RailEntry) => (
    <button
      key={to.destination}
      type="button"
      className={styles.entry}
      aria-current={to.destination === destination ? 'page' : undefined}
      onClick={() => onSelectDestination(to.destination)}
      {...tip(to.tip)}
    >
      <Icon />
      {to.name}
    </button>
  );
  return (
    <nav id="app-rail" className={styles.rail} aria-label="Primary navigation">
      <div className={`head ${styles.brand}`}>{PRODUCT_NAME}</div>
      {MAIN.map(entry)}
      <footer>{entry({ destination: 'settings', name: 'Settings', icon: Settings })}</footer>
    </nav>
  );
}
