import { AU_LOCALITIES, type LatLng } from '#shared/localities/au-localities.ts';

interface LocalityOption {
  /** "Joondalup, WA 6027" */
  label: string;
  name: string;
  state: string;
  postcode: string;
  center: LatLng;
}

export const AU_LOCALITY_OPTIONS: readonly LocalityOption[] = AU_LOCALITIES.map(
  ({ name, state, postcode, center }) => ({
    label: `${name}, ${state} ${postcode}`,
    name,
    state,
    postcode,
    center,
  }),
);

/** Suburbs by label, and by name and state as people type them. Where two share a name, the later one has it. */
const BY_KEY = new Map(
  AU_LOCALITY_OPTIONS.flatMap((option) =>
    [option.label, `${option.name} ${option.state}`].map((key) => [key.toLowerCase(), option] as const),
  ),
);

export function findLocality(text: string): LocalityOption | undefined {
  return BY_KEY.get(text.trim().toLowerCase());
}
