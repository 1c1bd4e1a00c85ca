import type { ComponentProps, ReactNode } from 'react';
import styles from './term-list.module.css';

/** Terms and their values, led across by dots as in a printed table. */
export function TermList(props: ComponentProps<'dl'>) {
  return <dl className={styles.terms} {...props} />;
}

export function Term({ name, children }: { name: ReactNode; children: ReactNode }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}
