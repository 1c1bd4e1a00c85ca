import type { ReactNode } from 'react';
import { Disclosure } from '../../components/pieces/disclosure.tsx';
import styles from './method-note.module.css';

/** How figures came about, for those who ask. Its paragraphs are kept short enough to read. */
export function MethodNote({ summary, children }: { summary: string; children: ReactNode }) {
  return (
    <Disclosure summary={summary} className={styles.method}>
      {children}
    </Disclosure>
  );
}
