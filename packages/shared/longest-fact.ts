/** In characters: what Settings takes as the value of a fact. */
export const LONGEST_FACT = 2_000;
