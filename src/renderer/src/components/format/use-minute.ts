import { useEffect, useState } from 'react';

/** Draws a clock or an age again when the minute has turned, at most ten seconds late. */
export function useMinute(): void {
  const [, setMinute] = useState(minuteNow);
  useEffect(() => {
    const timer = setInterval(() => setMinute(minuteNow()), 10_000);
    return () => clearInterval(timer);
  }, []);
}

function minuteNow(): number {
  return Math.floor(Date.now() / 60_000);
}
