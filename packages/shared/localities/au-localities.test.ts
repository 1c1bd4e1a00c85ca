import { statSync } from 'node:fs';
import { expect, test } from 'vitest';
import { AU_LOCALITIES } from './au-localities.ts';
import { findLocalityForCoord, pointInRing } from './find-locality.ts';

test('the table is small, in order, and each suburb holds its own middle', () => {
  const { size } = statSync(new URL('au-localities.json', import.meta.url));
  expect(size).toBeLessThan(150 * 1024);
  expect(AU_LOCALITIES).toHaveLength(496);
  expect(new Set(AU_LOCALITIES.map(({ code }) => code)).size).toBe(496);
  const counts = Object.fromEntries(
    [...Map.groupBy(AU_LOCALITIES, ({ state }) => state)].map(([state, rows]) => [state, rows.length]),
  );
  expect(counts).toEqual({ ACT: 42, NSW: 76, NT: 19, QLD: 65, SA: 38, TAS: 19, VIC: 73, WA: 164 });
  const order = AU_LOCALITIES.map(({ state, metro, name }) => [state, metro, name].join('\0'));
  expect(order).toEqual([...order].sort());
  expect(AU_LOCALITIES[0]).toMatchObject({ name: 'Acton', postcode: '2601', center: [-35.282, 149.1145] });

  const isWrong = AU_LOCALITIES.filter(({ center: [lat, lng], ring, code, postcode }) => {
    const isClosed = String(ring[0]) === String(ring.at(-1)) && ring.length >= 4 && ring.length <= 11;
    return !isClosed || !pointInRing(lat, lng, ring) || !/^\d{9} \d{4}$/.test(`${code} ${postcode}`);
  });
  expect(isWrong).toEqual([]);
});

test('a point belongs to the suburb around it, else to one whose middle is very near, else to none', () => {
  const square = (name: string, lat: number, lng: number, half: number) => ({
    name,
    center: [lat, lng] as const,
    ring: [
      [lat - half, lng - half],
      [lat - half, lng + half],
      [lat + half, lng + half],
      [lat + half, lng - half],
      [lat - half, lng - half],
    ] as const,
  });
  const suburbs = [square('small', -32, 115.9, 0.001), square('large', -32, 115.92, 0.008)];
  const nameAt = (lat: number, lng: number) => findLocalityForCoord(lat, lng, suburbs)?.name;
  expect(nameAt(-32.007, 115.913)).toBe('large');
  // 0.75 km east of the small one's middle, outside both
  expect(nameAt(-32, 115.908)).toBe('small');
  expect(nameAt(-32.01, 115.9)).toBeUndefined();
  expect(findLocalityForCoord(-35.2829, 149.1145, AU_LOCALITIES)?.name).toBe('Acton');
});
