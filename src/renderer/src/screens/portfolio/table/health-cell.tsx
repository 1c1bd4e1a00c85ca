/*
 * Shows one site's health as a badge, with its reason as a tip and again as visually hidden text,
 * since a tip alone may not be read out.
 */
import type { SiteHealth } from '#shared/daemon-registry/outputs/site-health.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { HealthBadge } from '../../../components/site/health-badge.tsx';
import styles from './sites-table.module.css';

/** Nothing is given until the health was read. */
export function HealthCell({ health }: { health: SiteHealth | undefined }) {
  if (!health) return <NullValue reason="Site health not read yet" label="unknown" />;
  return (
    <span className={styles.health} data-tip={health.reason}>
      <HealthBadge state={health.state} />
      <span className="unseen">{health.reason}</span>
    </span>
  );
}
