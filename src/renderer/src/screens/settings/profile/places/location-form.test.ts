/*
 * Checks how a location draft becomes values to save, and which message a bad one gets. Cases
 * change a field or two of one valid draft.
 */
import { expect, test } from 'vitest';
import { checkLocationDraft, emptyDraft, type LocationForm } from './location-form.ts';

/**
 * The spaces around the latitude are meant: they must not keep it from being read as -31.95.
 */
const draft: LocationForm = { ...emptyDraft('Acme', null, null), lat: ' -31.95 ', lng: '115.86' };

test('a new place begins with what is usual in Australia', () => {
  expect(checkLocationDraft({ ...draft, languageCode: ' EN-au' })).toEqual({
    ok: true,
    lat: -31.95,
    lng: 115.86,
    radiusKm: 10,
    locationCode: 2036,
    languageCode: 'en-au',
  });
});

// The first case breaks two fields at once, which pins down that the name is reported before the
// coordinates.
test.each<[Partial<LocationForm>, RegExp]>([
  [{ label: ' ', lat: '' }, /business name/],
  [{ lat: ' ' }, /^Enter the latitude/],
  [{ lat: 'north' }, /must be numbers/],
  [{ lng: '181' }, /^Longitude/],
  [{ radiusKm: '' }, /between 1 and 80/],
  [{ radiusKm: '81' }, /between 1 and 80/],
  [{ locationCode: '12.5' }, /whole number/],
  [{ locationCode: '' }, /whole number/],
  [{ languageCode: 'en_AU' }, /Language code/],
])('%o is refused', (part, message) => {
  expect(checkLocationDraft({ ...draft, ...part })).toEqual({
    ok: false,
    message: expect.stringMatching(message),
  });
});
