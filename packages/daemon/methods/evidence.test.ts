/*
 * Tests reading stored evidence in windows and tracing a figure to its source. Content is put
 * straight into the blob folder under its hash, as evidence.read finds it by hash alone, while
 * runs and observations go in through the store's functions.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { finishCollectionRun, startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { EvidenceChunk } from '#shared/daemon-registry/outputs/evidence.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld, type World } from '#test/world/world.ts';

/**
 * Writes the content where the service looks for it and returns the hash, which is the only name a
 * test needs to read it back.
 */
function keep({ service }: World, content: string | Buffer): string {
  const sha256 = createHash('sha256').update(content).digest('hex');
  const path = evidenceBlobPath(service.context.stores.layout, sha256);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return sha256;
}

test('evidence is read in windows that cut no character, whatever their size', async () => {
  const world = await startWorld();
  const text = 'Café 🔧 für 4,50 € – dreißig Meter 🚿🚿🚿.';
  const sha256 = keep(world, text);
  // Sizes 0 and 5 matter most: a window smaller than a character must still move on, or the loop
  // below would never end.
  for (const maxBytes of [0, 5, 7, 16, 1_000]) {
    let read = '';
    for (let offset: number | null = 0; offset !== null; ) {
      // The hash is sent in capitals, and the answer must carry it in lower case.
      const chunk: EvidenceChunk = await world.call('evidence.read', {
        sha256: sha256.toUpperCase(),
        offset,
        maxBytes,
      });
      expect(chunk).toMatchObject({ sha256, offset, totalBytes: Buffer.byteLength(text), flags: [] });
      read += chunk.untrustedText;
      offset = chunk.nextOffset;
    }
    expect(read, `${maxBytes} bytes`).toBe(text);
  }
  // Byte 4 is the second half of the é.
  const within = await world.call('evidence.read', { sha256, offset: 4, maxBytes: 5 });
  // The asked window covers bytes 4 to 8. Its start moves to 5, and the wrench at bytes 6 to 9
  // does not fit, so only the space is left.
  expect(within).toMatchObject({ offset: 5, untrustedText: ' ' });
  // An offset past the end is no error but an empty last window.
  expect(await world.call('evidence.read', { sha256, offset: 9_999 })).toMatchObject({
    untrustedText: '',
    nextOffset: null,
  });
});

test('hidden characters are taken out and counted by class', async () => {
  const world = await startWorld();
  const sha256 = keep(
    world,
    '\u{FEFF}a\u{E0041}\u{E0042}b\u202Ec\u2066d\u200Be\u00ADf\u0000g\u001Bh\ti\r\nj',
  );
  // Nine characters go: two tags, two direction marks, U+FEFF and U+200B as zero width, the soft
  // hyphen as other_cf, and NUL and escape as control. Tab, CR and LF stay.
  expect(await world.call('evidence.read', { sha256 })).toMatchObject({
    untrustedText: 'abcdefgh\ti\r\nj',
    flags: ['hidden_characters'],
    stripped: { tag: 2, bidi: 2, zero_width: 2, other_cf: 1, control: 2 },
  });
  // The bytes 0xff and 0xfe never occur in valid UTF-8, so this content is flagged but still
  // answered.
  const picture = keep(world, Buffer.from([0x89, 0x50, 0x4e, 0x47, 0xff, 0xfe]));
  expect(await world.call('evidence.read', { sha256: picture })).toMatchObject({ flags: ['not_all_text'] });
});

test('only a whole hash names evidence', async () => {
  const { call } = await startWorld();
  // The third starts with a full hash and the fourth has the right length but no hex digits, so
  // the check must cover the whole string.
  for (const sha256 of ['', '../../../../etc/passwd', `${'a'.repeat(64)}/..`, 'g'.repeat(64)]) {
    await expect(call('evidence.read', { sha256 })).rejects.toMatchObject({ code: 'invalid_input' });
  }
  await expect(call('evidence.read', { sha256: 'a'.repeat(64) })).rejects.toMatchObject({
    code: 'not_found',
  });
});

test('a figure tells where it came from', async () => {
  const { call, service } = await startWorld();
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  const run = startCollectionRun(workspace, { siteUid, runKind: 'daily_free' });
  const payloadBlobSha256 = 'b'.repeat(64);
  finishCollectionRun(workspace, run.id, { status: 'ok', payloadBlobSha256 });
  const figure = { siteUid, source: 'pagespeed', metricKey: 'lcp_ms' };
  // The last two share a date. The answer must be the one without a dimensionKey, and its value 0
  // must not pass for a missing one.
  upsertMetricObservations(workspace, [
    { ...figure, observedDate: '2026-12-01', valueNum: 2_100 },
    { ...figure, observedDate: '2026-12-07', valueNum: 0, runId: run.id, provenance: { device: 'mobile' } },
    { ...figure, observedDate: '2026-12-07', valueNum: 7, dimensionKey: 'desktop' },
  ]);
  const asked = { siteUid, metricKey: 'lcp_ms' };
  expect(await call('provenance.inspect', asked)).toEqual({
    ...figure,
    observedDate: '2026-12-07',
    valueNum: 0,
    valueText: null,
    provenance: { device: 'mobile' },
    runId: run.id,
    payloadBlobSha256,
  });
  expect(await call('provenance.inspect', { ...asked, observedDate: '2026-12-01' })).toMatchObject({
    valueNum: 2_100,
    runId: null,
    payloadBlobSha256: null,
  });
  // A day without a figure gives null, not the nearest earlier one, and an unknown site gives null
  // too.
  expect(await call('provenance.inspect', { ...asked, observedDate: '2026-12-02' })).toBeNull();
  expect(await call('provenance.inspect', { siteUid: 'gone', metricKey: 'lcp_ms' })).toBeNull();
});
