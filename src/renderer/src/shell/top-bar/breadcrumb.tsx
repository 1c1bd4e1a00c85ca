/*
 * Draws the path to the current place, with the whole of it in a tip.
 */
import { ChevronRight } from 'lucide-react';
import { Fragment } from 'react';
import { tip } from '../../components/pieces/tip.ts';
import styles from './breadcrumb.module.css';

/** Where the owner is, outermost first. */
export function Breadcrumb({ parts }: { parts: readonly string[] }) {
  // Each key is the path so far, so a repeated name stays distinct: [A, B, A] gives A, A/B and
  // A/B/A.
  return (
    <nav className={styles.where} aria-label="Current location" {...tip(parts.join(' / '))}>
      {parts.map((part, index) => (
        <Fragment key={parts.slice(0, index + 1).join('/')}>
          {index > 0 && <ChevronRight />}
          <span aria-current={index === parts.length - 1 ? 'page' : undefined}>{part}</span>
        </Fragment>
      ))}
    </nav>
  );
}
