/** As in "Melbourne's west" */
const OF_CITY = /['’]s(?= (?:inner|outer|north|south|east|west))/gi;
/** A full stop ends a sentence behind longer words only: "St. Kilda" is one place. */
const BETWEEN_AREAS = /[,;:/&+()\n–—|]| - | and |(?<=\w{4})\. /i;

/** What an owner typed between signs, as each may name another place. */
export function areaParts(areas: readonly string[]): string[] {
  return areas.flatMap((area) => area.replace(OF_CITY, '').split(BETWEEN_AREAS));
}
