import { useEffect, useState } from 'react';
import { type Politeness, subscribeAnnouncements } from './announce.ts';

/** A region has to be seen empty, or a sentence said twice is read once. */
const EMPTY_FOR_MS = 30;

/** The regions that screen readers listen to. The root keeps exactly one, whatever the window shows. */
export function LiveAnnouncer() {
  return (
    <>
      <LiveRegion politeness="polite" />
      <LiveRegion politeness="assertive" />
    </>
  );
}

function LiveRegion({ politeness }: { politeness: Politeness }) {
  const [text, setText] = useState('');
  useEffect(() => {
    let timer = 0;
    const unsubscribe = subscribeAnnouncements((next, nextPoliteness) => {
      if (nextPoliteness !== politeness) return;
      clearTimeout(timer);
      setText('');
      timer = window.setTimeout(() => setText(next), EMPTY_FOR_MS);
    });
    return () => {
      clearTimeout(timer);
      unsubscribe();
    };
  }, [politeness]);
  return (
    <div className="unseen" aria-live={politeness} aria-atomic>
      {text}
    </div>
  );
}
