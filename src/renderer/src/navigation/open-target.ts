import { createContext, useContext } from 'react';
import type { AnyTarget } from './place.ts';

/** Opening an opportunity also names its page. */
export type OpenTarget = (target: AnyTarget, opportunityUrl?: string) => void;

/** How the window goes to a place. Null where nothing can be opened: controls that lead elsewhere then hide. */
export const OpenTargetContext = createContext<OpenTarget | null>(null);

export function useOpenTarget(): OpenTarget | null {
  return useContext(OpenTargetContext);
}
