/*
 * Renders one page of checks as a numbered list in which each entry is a button that opens its
 * target. The caller cuts the page, and `start` only carries the numbering on from the pages
 * before.
 */
import { ArrowRight } from 'lucide-react';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { tip } from '../../../components/pieces/tip.ts';
import type { PortfolioPriority } from '../model/portfolio-priorities.ts';
import styles from './next-steps.module.css';

interface NextChecksProps {
  /**
   * Just the entries of this page, in order of priority. The uid is the key, so a site may appear
   * once.
   */
  priorities: readonly PortfolioPriority[];
  /** How many come before the first one shown */
  start: number;
  onOpen: (target: InboxTarget, siteUid: string) => void;
}

/**
 * With a `start` of 3 the entries read 04, 05 and 06. The list itself starts at 4, so its own
 * numbering agrees with the printed one.
 */
export function NextChecks({ priorities, start, onOpen }: NextChecksProps) {
  return (
    <ol start={start + 1} aria-label="Next checks by priority" className={styles.list}>
      {priorities.map(({ row: { site_uid, name }, reason, action, target }, index) => (
        <li key={site_uid}>
          <button
            type="button"
            className={styles.check}
            onClick={() => onOpen(target, site_uid)}
            {...tip(`${name} · ${reason}`)}
          >
            <span className="num muted">{String(start + index + 1).padStart(2, '0')}</span>
            <span>
              <b className="strong clip">{name}</b>
              <span className="muted clip">{reason}</span>
            </span>
            <span className={styles.action}>
              {action}
              <ArrowRight />
            </span>
          </button>
        </li>
      ))}
    </ol>
  );
}
