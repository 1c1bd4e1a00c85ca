import type { Rival } from '#shared/competitors/rival-monitor.ts';
import { RivalChooser } from '../rival-chooser.tsx';
import { summary } from './monitor-rules.ts';

interface DomainsProps {
  rivals: readonly Rival[];
  /** The domain of the chosen one. */
  active: string;
  onChoose: (domain: string) => void;
}

export function Domains({ rivals, active, onChoose }: DomainsProps) {
  return (
    <RivalChooser
      labels={{ list: 'Rival domains', dropDown: 'Rival domain' }}
      options={rivals.map(optionOf)}
      active={active}
      onChoose={onChoose}
    />
  );
}

function optionOf(rival: Rival) {
  const { domain, stale, changes } = rival;
  const state = summary(rival) + (stale ? ' · Older data' : '');
  return { id: domain, domain, state, isChanged: changes > 0 };
}
