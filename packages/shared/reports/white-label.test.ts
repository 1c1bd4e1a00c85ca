/*
 * Checks which agency identities `validateWhiteLabelConfig` accepts, in what form it returns them,
 * and with which message it refuses the rest. Small helpers build logos as data URIs from raw
 * bytes or SVG markup, so each case shows only the part that matters.
 */
import { expect, test } from 'vitest';
import { validateWhiteLabelConfig } from './white-label.ts';

const SVG = 'xmlns="http://www.w3.org/2000/svg"';
/**
 * `btoa` turns each character into one byte, so escapes such as \xff write the exact first bytes
 * of an image.
 */
const uri = (type: string, bytes: string) => `data:image/${type};base64,${btoa(bytes)}`;
/**
 * `start` stops short of its closing bracket, which lets a case add attributes to the root
 * element.
 */
const svg = (inside: string, start = `<svg ${SVG}`) => uri('svg+xml', `${start}>${inside}</svg>`);
const identity = { enabled: true, agencyName: ' Pennyfern ' };
const WHOLE = {
  enabled: true,
  agencyName: 'Pennyfern',
  logoDataUri: null,
  accentColor: '#0f172a',
  footerText: null,
  hideProductCredit: false,
};

test('an identity is kept in one form, and one that is turned off is not looked at', () => {
  expect(validateWhiteLabelConfig(null)).toBeNull();
  // The logo and colour here would both be refused, but a disabled identity returns null before
  // either is read.
  expect(
    validateWhiteLabelConfig({ enabled: false, agencyName: '', logoDataUri: 'no', accentColor: 'no' }),
  ).toBeNull();
  expect(validateWhiteLabelConfig({ ...identity, footerText: '  ', accentColor: '' })).toEqual(WHOLE);
  // The emoji takes two UTF-16 units, so the footer is 301 long. Cutting at 300 would split it,
  // hence 299 letters remain.
  const long = { enabled: true, agencyName: 'a'.repeat(200), footerText: `${'f'.repeat(299)}😀` };
  expect(validateWhiteLabelConfig({ ...long, accentColor: ' #AB12C3 ' })).toMatchObject({
    agencyName: 'a'.repeat(120),
    footerText: 'f'.repeat(299),
    accentColor: '#ab12c3',
  });
});

test.each([
  ['a plain drawing', svg('<path d="M0 0h1"/>')],
  ['a PNG', uri('png', '\x89PNG\r\n\x1a\n1')],
  ['a JPEG, known by its first bytes', uri('jpeg', '\xff\xd8\xff')],
  ['a WebP', uri('webp', 'RIFF1234WEBP')],
])('%s may be a logo, also when it is broken across lines', (_what, logo) => {
  // The longest prefix, that of SVG, is 26 characters, so a break after 30 never lands inside a
  // prefix. Line breaks are accepted only in the base64 part.
  const broken = `${logo.slice(0, 30)}\r\n${logo.slice(30)}\n`;
  expect(validateWhiteLabelConfig({ ...identity, logoDataUri: broken })?.logoDataUri).toBe(logo);
});

const UNSAFE = /disallowed scripts/;
// The size limit applies to the whole URI: the last case has a payload of exactly 2 MiB, and its
// prefix takes it over.
test.each([
  ['a script', svg('<script>1</script>'), UNSAFE],
  ['a script under a prefix', svg('<s:script>1</s:script>'), UNSAFE],
  ['an event', svg('', `<svg ${SVG} onload = "x"`), UNSAFE],
  ['a use element', svg('<use/>'), UNSAFE],
  ['a style sheet', svg('<style/>'), UNSAFE],
  ['an animation', svg('<animateTransform/>'), UNSAFE],
  ['a link', svg('<a href="#x"/>'), UNSAFE],
  ['a reference', svg('<path fill="url (#a)"/>'), UNSAFE],
  ['another namespace', svg('', `<svg ${SVG} xmlns:xlink="http://www.w3.org/1999/xlink"`), UNSAFE],
  ['a declaration', svg('', `<?xml version="1.0"?><svg ${SVG}`), UNSAFE],
  ['UTF-16', svg('\0'), UNSAFE],
  ['no drawing at all', uri('svg+xml', '<p>'), UNSAFE],
  ['another type than it says', uri('png', '\xff\xd8\xff'), /do not match/],
  ['half a character', 'data:image/png;base64,AAAAA', /complete base64/],
  ['an address', 'https://agency.example/logo.png', /must be a base64 data URI/],
  ['a type in capitals', uri('PNG', '\x89PNG\r\n\x1a\n'), /must be a base64 data URI/],
  ['more than 2 MiB', `data:image/png;base64,${'A'.repeat(2_097_152)}`, /exceeds 2 MiB/],
])('a logo with %s is refused', (_what, logoDataUri, message) => {
  // The colour is refused as well, and told only after the logo.
  expect(() => validateWhiteLabelConfig({ ...identity, logoDataUri, accentColor: 'red' })).toThrow(message);
});

test('a name is needed, and a colour of six digits', () => {
  expect(() => validateWhiteLabelConfig({ enabled: true, agencyName: ' ' })).toThrow(
    /agencyName is required/,
  );
  // A plain string must occur in the message, so this also checks that the refused colour is
  // quoted back.
  expect(() => validateWhiteLabelConfig({ ...identity, accentColor: '#abc' })).toThrow('got "#abc".');
});
