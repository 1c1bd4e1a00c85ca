import { useRef } from 'react';
import { focusableIn } from './use-focus-trap.ts';
import { useKeptFocus } from './use-kept-focus.ts';

/** For a section of rows that go once they are dealt with: the keyboard then goes on within it. */
export function useSectionFocus() {
  const ref = useRef<HTMLElement>(null);
  const kept = useKeptFocus(() => ref.current && (focusableIn(ref.current)[0] ?? ref.current));
  return { ref, tabIndex: -1, ...kept };
}
