/*
 * Turns a site's stored places into the text a form can hold, and that text back into numbers to
 * save. storedForm picks between an existing place and an empty draft; checkLocationDraft converts
 * the fields and returns either the values or the first problem found. The address and the two
 * codes belong to the site, so they are passed in separately from the place.
 */
import type { SiteLocation, SiteLocationSettings } from '#bridge/calls/places-calls.ts';
import { validateCoordinates } from '#shared/validate-coordinates.ts';
import { isGridRadius } from '#shared/validate-grid-area.ts';

/** DataForSEO's code */
export const AU_LOCATION_CODE = 2036;

/** A place as its form shows it, with what all places of the site share. */
export interface LocationForm {
  /** Null for a new place */
  id: string | null;
  label: string;
  address: string;
  /**
   * Numbers stay as text while typed, so that a blank or half-typed one such as '-' can be held
   * and shown.
   */
  lat: string;
  lng: string;
  radiusKm: string;
  gridSize: 5 | 7;
  hidesAddress: boolean;
  locationCode: string;
  languageCode: string;
}

interface LocationValues {
  lat: number;
  lng: number;
  radiusKm: number;
  locationCode: number;
  languageCode: string;
}

/**
 * Testing ok tells TypeScript which half it has, so the values cannot be read without handling a
 * refusal.
 */
type CheckedLocation = ({ ok: true } & LocationValues) | { ok: false; message: string };

export function emptyDraft(
  siteName: string,
  locationCode: number | null,
  languageCode: string | null,
): LocationForm {
  return {
    id: null,
    label: siteName,
    address: '',
    lat: '',
    lng: '',
    radiusKm: '10',
    gridSize: 5,
    hidesAddress: false,
    locationCode: String(locationCode ?? AU_LOCATION_CODE),
    languageCode: languageCode ?? 'en',
  };
}

export function fromLocation(
  location: SiteLocation,
  address: string | null,
  locationCode: number | null,
  languageCode: string | null,
): LocationForm {
  // Starts from an empty draft for the code defaults, then overwrites the rest. Missing values
  // become '', since String(null) would put the word null in the field.
  return {
    ...emptyDraft(location.label, locationCode, languageCode),
    id: location.id,
    address: address ?? '',
    lat: String(location.centerLat ?? ''),
    lng: String(location.centerLng ?? ''),
    radiusKm: String(location.radiusKm),
    gridSize: location.gridSize,
    hidesAddress: location.isSabHiddenAddress,
  };
}

/** What the form holds of one of the site's places, or of a new one, before anything is typed. */
export function storedForm(
  siteName: string,
  settings: SiteLocationSettings | undefined,
  location: SiteLocation | null,
): LocationForm {
  // While the settings are unread the form still gets a full set of values, so its fields have
  // something to show.
  if (!settings) return emptyDraft(siteName, null, null);
  const { streetAddress, locationCode, languageCode } = settings;
  return location
    ? fromLocation(location, streetAddress, locationCode, languageCode)
    : { ...emptyDraft(siteName, locationCode, languageCode), address: streetAddress ?? '' };
}

/** The values to save, or the first thing that is wrong with them. */
export function checkLocationDraft(form: LocationForm): CheckedLocation {
  // Number('') is 0, so a blank latitude looks like a valid one here; that is why problemWith gets
  // the raw form as well.
  const checked = {
    lat: Number(form.lat),
    lng: Number(form.lng),
    radiusKm: Number(form.radiusKm),
    locationCode: Number(form.locationCode),
    languageCode: form.languageCode.trim().toLowerCase(),
  };
  const message = problemWith(form, checked);
  return message ? { ok: false, message } : { ok: true, ...checked };
}

/**
 * The order of the tests decides which message is shown when several fields are wrong.
 */
function problemWith(form: LocationForm, checked: LocationValues): string | null {
  const { lat, lng, radiusKm, locationCode, languageCode } = checked;
  if (form.label.trim() === '') return 'Enter the business name as it appears on Google Maps.';
  if (form.lat.trim() === '' || form.lng.trim() === '') {
    return 'Enter the latitude and longitude, or paste them.';
  }
  const outside = validateCoordinates(lat, lng);
  if (outside) return outside;
  if (!isGridRadius(radiusKm)) return 'Service radius must be between 1 and 80 km.';
  // Blank text became 0 and is refused by the lower bound; 12.5 and NaN fail the integer test.
  if (!Number.isInteger(locationCode) || locationCode < 1) {
    return `DataForSEO location code must be a whole number (Australia is ${AU_LOCATION_CODE}).`;
  }
  // The code is already trimmed and in lower case: ' EN-au' arrives as 'en-au' and passes, while
  // 'en_AU' arrives as 'en_au' and fails.
  return /^[a-z]{2,3}(-[a-z]{2,4})?$/.test(languageCode) ? null : 'Language code must look like "en".';
}
