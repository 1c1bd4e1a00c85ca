import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import { DataForSeoLoginForm } from './dataforseo-login-form.tsx';
import { SpendCapsForm } from './spend-caps-form.tsx';
import { SpendEstimatesCard } from './spend-estimates-card.tsx';
import styles from './spend-group.module.css';

/** Who pays for paid data, and how much it may cost. */
export function SpendGroup() {
  const isSaved = useAppSettings().data?.dfsConfigured;
  return (
    <>
      <Section
        level={3}
        title="DataForSEO login and spend limits"
        note={
          isSaved ? (
            <StatusBadge tone="pass" label="Login saved" />
          ) : (
            <StatusBadge tone="neutral" icon="none" label="Optional: everything else is free" />
          )
        }
      >
        <div className={styles.pair}>
          <DataForSeoLoginForm />
          <SpendCapsForm />
        </div>
      </Section>
      <div>
        <SpendEstimatesCard />
        <p className={`small muted prose ${styles.after}`}>
          Each site also has its own monthly cap, or no site cap, under that site’s Profile and data sources;
          the per-run and daily caps above apply either way. Paid runs always show their price in US$ and wait
          for you to confirm.
        </p>
      </div>
    </>
  );
}
