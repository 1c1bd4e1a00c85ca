import { expect, test } from 'vitest';
import { initials } from './site-avatar.tsx';

test.each([
  ['  Upper  Tarrabool\u00a0Equine ', 'UT'],
  ['rosterwren', 'R'],
  ['𝒻ern 🌿 leaf', '𝒻🌿'],
  ['   ', '•'],
])('the initials of "%s" are "%s"', (name, letters) => {
  expect(initials(name)).toBe(letters);
});
