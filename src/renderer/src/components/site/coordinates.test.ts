/*
 * Feeds parseCoordinates texts and links that must read as one and the same place, then texts that
 * must be refused with a fitting message.
 */
import { expect, test } from 'vitest';
import { parseCoordinates } from './coordinates.ts';

const MAPS = 'https://www.google.com.au/maps';

// The /place/ link has its view at -32.1,116 and its pin at the expected point, so it passes just
// if the pin is preferred.
test.each([
  [' -31.9523, 115.8613 ', 'pair'],
  ['(-31.9523° 115.8613°)', 'pair'],
  ['31.9523° S, 115.8613° e', 'pair'],
  ['31.9523S 115.8613E', 'pair'],
  [`${MAPS}/place/Perth/@-32.1,116,17z/data=!3d-31.9523!4d115.8613!16s`, 'maps_link'],
  [`${MAPS}?q=Perth&ll=-31.9523,%20115.8613`, 'maps_link'],
  [`HTTPS://maps.google.com/@-31.9523,115.8613,17z`, 'maps_link'],
])('%s is a place', (text, source) => {
  expect(parseCoordinates(text)).toEqual({ ok: true, value: { lat: -31.9523, lng: 115.8613 }, source });
});

// The refusals cover range, format and host. "1234.5" has too many digits to match at all, so it
// gets the format message and not the latitude one.
test.each([
  ['', /^Paste coordinates/],
  ['0 N, 0 E', /Atlantic/],
  ['91, 10', /^Latitude .* \(got 91\)/],
  ['10, -180.5', /^Longitude .* \(got -180.5\)/],
  ['1234.5, 10', /^Use "latitude, longitude"/],
  ['S 31.95, E 115.86', /^Use "latitude, longitude"/],
  // The pin decides, though the view beside it could be read.
  [`${MAPS}/@-31.9,115.8,17z/data=!3d0!4d0`, /Atlantic/],
  [`${MAPS}/place/Perth`, /^That Maps link has no coordinates/],
  [`${MAPS}/%E0%A4%A?q=1,2`, /^That link could not be read/],
  ['https://', /^That link could not be read/],
  ['https://maps.app.goo.gl/abc', /^Short Maps links/],
  ['https://notgoogle.com/@-31.9,115.8', /^Only Google Maps/],
])('%s is none', (text, error) => {
  expect(parseCoordinates(text)).toEqual({ ok: false, error: expect.stringMatching(error) });
});
