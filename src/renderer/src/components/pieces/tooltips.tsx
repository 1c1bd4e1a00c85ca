import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import styles from './tooltips.module.css';

interface Shown {
  anchor: Element;
  text: string;
}

const SHOW_DELAY_MS = 400;
/** Long enough to reach the tooltip itself with the pointer. */
const HIDE_DELAY_MS = 120;
const GAP = 6;
const EDGE = 12;

/** Draws the tips of the whole window, and the full text of whatever is clipped. Mounted once, by the root. */
export function Tooltips() {
  const [shown, setShown] = useState<Shown | null>(null);
  const box = useRef<HTMLDivElement>(null);

  useEffect(() => {
    let timer = 0;
    /** Has the tip that is shown, or about to be. */
    let anchor: Element | undefined;
    /** What came under the pointer. It may only have slid there, and is pointed at once the pointer moves. */
    let arrived: Element | null = null;
    const change = (next: Shown | null, delay: number) => {
      anchor = next?.anchor;
      clearTimeout(timer);
      timer = window.setTimeout(() => setShown(next), delay);
    };
    const hide = () => change(null, 0);
    /** Focus that moves after such a key goes into what opened, or back from what closed: nobody looked for a tip. */
    let wasCommand = false;
    const listeners: [string, (event: Event) => void][] = [
      [
        'pointerover',
        ({ target }) => {
          arrived = target as Element;
          if (box.current?.contains(arrived)) clearTimeout(timer);
          else if (!anchor?.contains(arrived)) change(null, HIDE_DELAY_MS);
        },
      ],
      [
        'pointermove',
        () => {
          const next = arrived && tipUnder(arrived);
          arrived = null;
          if (next) change(next, SHOW_DELAY_MS);
        },
      ],
      ['focusin', ({ target }) => change(wasCommand ? null : tipOfFocused(target as Element), 0)],
      ['focusout', hide],
      ['pointerdown', hide],
      [
        'keydown',
        (event) => {
          const { key, ctrlKey, metaKey } = event as KeyboardEvent;
          wasCommand = ctrlKey || metaKey || key === 'Enter' || key === 'Escape';
          hide();
        },
      ],
      ['scroll', () => setShown(null)],
    ];
    for (const [type, listener] of listeners) document.addEventListener(type, listener, true);
    return () => {
      clearTimeout(timer);
      for (const [type, listener] of listeners) document.removeEventListener(type, listener, true);
    };
  }, []);

  useLayoutEffect(() => {
    if (shown && box.current) place(box.current, shown.anchor);
  }, [shown]);

  if (!shown) return null;
  return (
    <div ref={box} className={styles.tooltip} aria-hidden>
      {shown.text}
    </div>
  );
}

function tipUnder(target: Element): Shown | null {
  for (let anchor = target.closest('[data-tip], .clip'); anchor; ) {
    const text = anchor.getAttribute('data-tip') || clippedText(anchor);
    if (text) return { anchor, text };
    anchor = anchor.parentElement?.closest('[data-tip], .clip') ?? null;
  }
  return null;
}

function tipOfFocused(target: Element): Shown | null {
  // A whole screen may hold many clipped texts.
  if (!target.matches(':focus-visible:not(main)')) return null;
  const clipped = [target, ...target.querySelectorAll('.clip')].map(clippedText).find(Boolean);
  const text = target.getAttribute('data-tip') || clipped;
  return text ? { anchor: target, text } : null;
}

function clippedText(element: Element): string | null {
  const clipped = element.classList.contains('clip') && element.scrollWidth > element.clientWidth;
  return clipped ? element.textContent : null;
}

/** Centred under its anchor, above it where the window ends, and never over its edge. */
function place(box: HTMLElement, element: Element): void {
  const anchor = element.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = box;
  // Where one entry stands right under or beside the other, a tip would cover the next one.
  const list = element.closest('[data-tips="beside"]');
  if (list) {
    const top = anchor.top + (anchor.height - height) / 2;
    box.style.left = `${list.getBoundingClientRect().right + GAP}px`;
    box.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
    return;
  }
  const centred = anchor.left + (anchor.width - width) / 2;
  const below = anchor.bottom + GAP;
  const fits = below + height + EDGE <= window.innerHeight;
  box.style.left = `${Math.max(EDGE, Math.min(centred, window.innerWidth - width - EDGE))}px`;
  box.style.top = `${fits ? below : anchor.top - GAP - height}px`;
}
