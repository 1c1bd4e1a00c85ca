import { Check, CircleAlert, CircleDashed } from 'lucide-react';
import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import styles from './home-checks.module.css';
import { isWrong } from './use-home-checks.ts';

/** Whether the home page answers and may be found: the two answers that were asked for. */
export function HomeChecks({ checks }: { checks: readonly SiteHealthCheck[] }) {
  if (checks.length === 0) return <p className="muted">There are no home page results yet.</p>;
  return (
    <ul className={styles.answers} aria-live="polite">
      {checks.map((check) => {
        // Its first sentence is the answer; the others explain it.
        const [answer, ...rest] = check.detail.split(/(?<=\.) (?=\p{Lu})/u);
        const Icon = check.state === 'ok' ? Check : isWrong(check) ? CircleAlert : CircleDashed;
        return (
          <li key={check.key} data-state={check.state}>
            <Icon />
            <div>
              <b className="strong">{check.label}</b>
              <p className="ask">{answer}</p>
              {rest.length > 0 && <p className="muted">{rest.join(' ')}</p>}
            </div>
          </li>
        );
      })}
    </ul>
  );
}

/** As high as the answers will be, so that nothing jumps. */
export function AwaitedChecks() {
  return (
    <ul className={styles.answers} data-awaited="" aria-hidden>
      {['answering', 'indexable'].map((key) => (
        <li key={key}>
          <CircleDashed />
          <div>
            <span />
            <span />
          </div>
        </li>
      ))}
    </ul>
  );
}
