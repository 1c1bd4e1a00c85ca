import { useEffect, useState } from 'react';

/** A state for what is said for a moment only: it is null again after that time. */
export function usePassingState<Value>(ms: number) {
  const [value, setValue] = useState<Value | null>(null);
  useEffect(() => {
    if (value === null) return;
    const timer = setTimeout(() => setValue(null), ms);
    return () => clearTimeout(timer);
  }, [value, ms]);
  return [value, setValue] as const;
}
