import { type MouseEvent, useLayoutEffect, useRef } from 'react';

/**
 * Has a button keep its width while what it started runs: its words may be shorter then, and nothing beside it should
 * move. Answers what notes the width when it is pressed.
 */
export function useSteadyWidth(isDisabled: boolean) {
  const pressed = useRef<{ button: HTMLButtonElement; width: number } | null>(null);
  useLayoutEffect(() => {
    if (!pressed.current) return;
    const { button, width } = pressed.current;
    button.style.minWidth = isDisabled ? `${width}px` : '';
  }, [isDisabled]);
  return ({ currentTarget: button }: MouseEvent<HTMLButtonElement>) => {
    pressed.current = { button, width: button.getBoundingClientRect().width };
  };
}
