/*
 * Reads a latitude and longitude from typed text or from the address of a Google Maps link,
 * without a network call. Text with a web scheme goes to the link reader; other text is tried with
 * hemisphere letters first and then as a signed pair. Matches from all these routes end in finish,
 * which checks the numbers, and failures come back as a message instead of an exception.
 */
import { validateCoordinates } from '#shared/validate-coordinates.ts';

export interface Coordinates {
  lat: number;
  lng: number;
}

type Source = 'pair' | 'maps_link';

export type ReadCoordinates = { ok: true; value: Coordinates; source: Source } | { ok: false; error: string };

/**
 * Holds one capture group, so patterns made of two of these yield latitude as group 1 and
 * longitude as group 2.
 */
const NUMBER = String.raw`(-?\d{1,3}(?:\.\d+)?)`;
const PAIR = new RegExp(String.raw`^\(?\s*${NUMBER}\s*°?\s*[,\s]\s*${NUMBER}\s*°?\s*\)?$`);
/**
 * Takes no minus sign, since the letter gives the sign: "31.9523° S" becomes -31.9523.
 */
const WITH_HEMISPHERES = /^(\d{1,3}(?:\.\d+)?)\s*°?\s*([NS])\s*[, ]\s*(\d{1,3}(?:\.\d+)?)\s*°?\s*([EW])$/i;
/**
 * The lookahead stops a longer number from being cut short: "!4d1158" gives no match instead of
 * 115.
 */
const PIN = new RegExp(`!3d${NUMBER}!4d${NUMBER}(?!\\d)`);
const MAP_VIEW = new RegExp(`@${NUMBER},${NUMBER}(?!\\d)`);
const PAIR_IN_QUERY = new RegExp(String.raw`^\s*${NUMBER}\s*,\s*${NUMBER}\s*$`);
/** Where a link to a map may name the place, the surest first. */
const QUERY_NAMES = ['q', 'query', 'll', 'center', 'destination'];

const GOOGLE_HOST = /(^|\.)google\.[a-z.]+$/;
const SHORT_LINK_HOSTS = ['goo.gl', 'maps.app.goo.gl'];

/** Reads coordinates as people write or copy them, or a link to a place on Google Maps, which is never opened. */
export function parseCoordinates(input: string): ReadCoordinates {
  const text = input.trim();
  if (text === '') return refused('Paste coordinates or a Google Maps link.');
  if (/^https?:\/\//i.test(text)) return fromMapsLink(text) ?? refused('That link could not be read.');

  const [, north, ns = '', east, ew = ''] = WITH_HEMISPHERES.exec(text) ?? [];
  // These are still strings, so "0" counts as present and "0 N, 0 E" goes on to the check in
  // finish.
  if (north && east) {
    return finish(
      /s/i.test(ns) ? -Number(north) : Number(north),
      /w/i.test(ew) ? -Number(east) : Number(east),
      'pair',
    );
  }
  return (
    finishMatch(PAIR.exec(text), 'pair') ??
    refused('Use "latitude, longitude" (for example -31.9523, 115.8613) or a Google Maps link.')
  );
}

/** Null for a text that is no web address. */
function fromMapsLink(text: string): ReadCoordinates | null {
  const link = URL.parse(text);
  if (!link) return null;
  if (SHORT_LINK_HOSTS.includes(link.hostname)) {
    return refused(
      'Short Maps links do not contain coordinates. Open the link, then copy the full address from the browser bar.',
    );
  }
  if (!GOOGLE_HOST.test(link.hostname)) {
    return refused('Only Google Maps links can be read. Paste the coordinates instead.');
  }
  // Decoded first so that an escaped comma, as in "@-31.9%2C115.8", still fits the patterns.
  const address = decoded(link.pathname + link.search + link.hash);
  if (address === null) return null;
  // Follows the order of QUERY_NAMES, not that of the link. In "?q=Perth&ll=-31.9523,%20115.8613"
  // q is no pair, so ll is taken.
  const inQuery = QUERY_NAMES.map((name) => PAIR_IN_QUERY.exec(link.searchParams.get(name) ?? ''));
  // The pin marks the place, while the view is merely where the map was centred. The choice rests
  // on the pattern alone: a pin at 0,0 is refused later without falling back to the view.
  const found = PIN.exec(address) ?? inQuery.find(Boolean) ?? MAP_VIEW.exec(address);
  return (
    finishMatch(found, 'maps_link') ??
    refused(
      'That Maps link has no coordinates in it. Right-click the place in Google Maps and copy the numbers.',
    )
  );
}

function finishMatch(match: RegExpExecArray | null, source: Source): ReadCoordinates | null {
  // Null means nothing matched and lets the caller choose the message; a refusal from finish is
  // not null and keeps its own.
  return match && finish(Number(match[1]), Number(match[2]), source);
}

function finish(lat: number, lng: number, source: Source): ReadCoordinates {
  const problem = validateCoordinates(lat, lng);
  return problem ? refused(problem) : { ok: true, value: { lat, lng }, source };
}

function refused(error: string): ReadCoordinates {
  return { ok: false, error };
}

/** Null for a text with an escape that stands for nothing. */
function decoded(text: string): string | null {
  try {
    // Throws on a malformed escape such as "%E0%A4%A", which URL.parse lets through.
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
