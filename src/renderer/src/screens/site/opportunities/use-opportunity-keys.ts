import { useEffect, useEffectEvent } from 'react';
import { isTypingTarget } from '../../../components/keyboard/is-typing-target.ts';

interface OpportunityKeys {
  onMove(steps: 1 | -1): void;
  onInspect(): void;
  onDraft(): void;
  /** Null while there is nothing to close. */
  onClose: (() => void) | null;
}

const CONTROL = 'button, a[href], summary, [role="button"], [role="tab"], [role="switch"]';

/** The keys of the lists. They work wherever the focus is, except where they mean something else. */
export function useOpportunityKeys(isOn: boolean, keys: OpportunityKeys): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target as Element;
    if (event.metaKey || event.ctrlKey || event.altKey || event.defaultPrevented) return;
    if (isTypingTarget(target) || target.matches('input') || document.querySelector('[aria-modal="true"]')) {
      return;
    }
    const act = actOf(event, target);
    if (!act) return;
    event.preventDefault();
    act();
  });

  function actOf({ key, repeat }: KeyboardEvent, target: Element): (() => void) | null {
    if (isOwnKey(key, target)) return null;
    if (key === 'j') return () => keys.onMove(1);
    if (key === 'k') return () => keys.onMove(-1);
    if (key === 'Escape') return keys.onClose;
    // Held down, they would go on with what they have led to.
    if (repeat) return null;
    if (key === 'w' || key === 'W') return keys.onDraft;
    const inspects = (key === ' ' && !target.closest(CONTROL)) || (key === 'Enter' && target.matches('tr'));
    return inspects ? keys.onInspect : null;
  }

  useEffect(() => {
    if (!isOn) return;
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [isOn]);
}

/** A card names the keys that mean something else within it; all of them when it names none. */
function isOwnKey(key: string, target: Element): boolean {
  const own = target.closest<HTMLElement>('[data-own-keys]')?.dataset.ownKeys;
  return (
    own !== undefined && (own === '' || own.split(' ').includes(key === ' ' ? 'Space' : key.toLowerCase()))
  );
}
