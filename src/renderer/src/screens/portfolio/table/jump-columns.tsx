/*
 * Renders a button in a table heading that scrolls the table sideways to its far end. It measures
 * the table's parent element and shows nothing if all columns fit.
 */
import { ArrowLeftToLine, ArrowRightToLine } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { IconButton } from '../../../components/pieces/button.tsx';

/** Leads to the columns that a narrow window hides, and back. Elsewhere there is nothing of it. */
export function JumpColumns() {
  const place = useRef<HTMLSpanElement>(null);
  const [leadsTo, setLeadsTo] = useState<'start' | 'end' | null>(null);
  // Looked up at each use from the span, which is therefore rendered even without a button.
  const scroller = () => place.current?.closest('table')?.parentElement;

  useEffect(() => {
    const region = scroller();
    if (!region) return;
    const measure = () => {
      const range = region.scrollWidth - region.clientWidth;
      // A range up to 1 pixel counts as fitting, which absorbs rounding. With a range of 400, a
      // scroll of 150 leads to the end and 200 to the start.
      setLeadsTo(range <= 1 ? null : region.scrollLeft < range / 2 ? 'end' : 'start');
    };
    const observer = new ResizeObserver(measure);
    observer.observe(region);
    // The table can change its width while its parent keeps the same one, so both are observed.
    observer.observe(place.current!.closest('table')!);
    region.addEventListener('scroll', measure);
    return () => {
      observer.disconnect();
      region.removeEventListener('scroll', measure);
    };
  }, []);

  return (
    <span ref={place}>
      {leadsTo && (
        <IconButton
          icon={leadsTo === 'end' ? ArrowRightToLine : ArrowLeftToLine}
          size="small"
          label={leadsTo === 'end' ? 'Show last columns' : 'Show first columns'}
          data-offline-ok=""
          onClick={() => {
            const region = scroller();
            region?.scrollTo({ left: leadsTo === 'end' ? region.scrollWidth : 0 });
          }}
        />
      )}
    </span>
  );
}
