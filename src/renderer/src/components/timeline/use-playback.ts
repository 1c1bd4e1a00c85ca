import { useEffect, useState } from 'react';

const STEP_MS = 750;

interface Playback {
  day: number;
  isPlaying: boolean;
  /** Stops the playing, and goes to a day. */
  moveTo(day: number): void;
  /** Pauses, goes on, or begins anew from the last day. */
  press(): void;
}

/** Goes through the days one by one, for as long as somebody can see it. */
export function usePlayback(lastDay: number, openingDay: number, isSeen: boolean): Playback {
  const [chosen, setDay] = useState<number | null>(null);
  const day = chosen ?? openingDay;
  const [isPlaying, setPlaying] = useState(false);

  useEffect(() => {
    if (!isPlaying) return;
    const stop = () => setPlaying(false);
    if (!isSeen || day >= lastDay || document.hidden) return stop();
    const stopWhenHidden = () => document.hidden && stop();
    const timer = setTimeout(() => setDay(day + 1), STEP_MS);
    document.addEventListener('visibilitychange', stopWhenHidden);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', stopWhenHidden);
    };
  }, [isPlaying, isSeen, day, lastDay]);

  return {
    day,
    isPlaying,
    moveTo(next) {
      setPlaying(false);
      setDay(next);
    },
    press() {
      setDay(!isPlaying && day === lastDay ? 0 : day);
      setPlaying(!isPlaying);
    },
  };
}
