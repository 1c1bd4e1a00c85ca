/*
 * Runs the handshake over connected socket pairs. First both real ends meet; after that one end is
 * played by hand, so that it can send wrong, surplus or split frames. The hand-played ends must
 * keep the turn order, since a frame sent ahead of its turn counts as oversized.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { socketPair } from '#test/support/socket-pair.ts';
import { answerHandshake, runClientHandshake } from './handshake.ts';

const key = randomBytes(32);
/**
 * The six header bytes: four fixed letters, the version and the frame type.
 */
const hello = Buffer.from('DDHS\x01\x01');
const challenge = Buffer.from('DDHS\x01\x02');

test('both ends prove themselves, and the first message behind the acceptance is kept', async () => {
  const { client, accepted } = await socketPair();
  // Written right behind the acceptance, so both may reach the client in one chunk.
  const answered = answerHandshake(accepted, key).then(() => accepted.write('{"first":1}\n'));
  const early = await runClientHandshake(client, key);
  await answered;
  // The handshake leaves the connection paused, so nothing more would arrive without this.
  client.resume();
  // Timing decides whether the message came with the acceptance or follows as data; either is
  // right.
  const rest = early.length > 0 ? early : (await once(client, 'data'))[0];
  expect(String(rest)).toBe('{"first":1}\n');
});

test('a client without the key is turned away without a word', async () => {
  const { client, accepted } = await socketPair();
  let received = 0;
  client.on('data', (chunk) => {
    received += chunk.length;
  });
  const answered = answerHandshake(accepted, key);
  client.write(Buffer.concat([hello, randomBytes(32)]));
  // The proof has to wait for the challenge: the service accepts nothing behind the 38 bytes of
  // the hello.
  await once(client, 'data');
  client.write(Buffer.concat([Buffer.from('DDHS\x01\x03'), randomBytes(32)]));
  await expect(answered).rejects.toMatchObject({ code: 'unauthorized' });
  // A failed handshake leaves closing to its caller.
  accepted.destroy();
  await once(client, 'close');
  // The challenge alone: 6 header bytes, 32 of proof and 32 of nonce. An answer to the false proof
  // would add to it.
  expect(received).toBe(70);
});

// The replies fill the 70 bytes of a challenge, because a shorter one would only run into the
// timeout. The echoed nonce comes with a random proof, so its row also shows that the echo is
// checked first.
test.each<[string, (service: Socket, nonce: Buffer) => unknown, object]>([
  ['closes', (service) => service.destroy(), { refusal: 'refused' }],
  ['stays silent', () => {}, { refusal: 'no_answer' }],
  [
    'does not know the key',
    (service) => service.write(Buffer.concat([challenge, randomBytes(64)])),
    notAuthentic('its proof did not match'),
  ],
  [
    'sends the nonce back',
    (service, nonce) => service.write(Buffer.concat([challenge, randomBytes(32), nonce])),
    notAuthentic('it echoed the nonce'),
  ],
  [
    'speaks otherwise',
    (service) => service.write('HTTP/1.1 400 Bad Request'.padEnd(70)),
    notAuthentic('is not a daemon handshake frame'),
  ],
  [
    'sends a byte too much',
    (service) => service.write(Buffer.concat([challenge, randomBytes(65)])),
    notAuthentic('more than one handshake frame'),
  ],
])('a service that %s', async (_name, act, error) => {
  const { client, accepted } = await socketPair();
  // Cuts the header off the hello, leaving the client's nonce.
  accepted.once('data', (frame: Buffer) => act(accepted, frame.subarray(6))).resume();
  await expect(runClientHandshake(client, key, 1000)).rejects.toMatchObject(error);
});

test('a challenge may arrive in pieces', async () => {
  const { client, accepted } = await socketPair();
  const done = runClientHandshake(client, key);
  accepted.resume();
  const [frame] = (await once(accepted, 'data')) as [Buffer];
  const nonce = randomBytes(32);
  // Worked out by hand, which pins the label and the order of the nonces: the client's first, then
  // the service's.
  const proof = createHmac('sha256', key)
    .update('drumel daemon handshake v1 daemon proof')
    .update(frame.subarray(6))
    .update(nonce)
    .digest();
  const bytes = Buffer.concat([challenge, proof, nonce]);
  // Ends inside the proof, after 24 of its 32 bytes.
  accepted.write(bytes.subarray(0, 30));
  // Gives the first piece time to be read by itself.
  await wait(20);
  accepted.write(bytes.subarray(30));
  // The acceptance may only follow the client's proof.
  await once(accepted, 'data');
  accepted.write('DDHS\x01\x04');
  expect(await done).toHaveLength(0);
});

function notAuthentic(reason: string): object {
  return {
    code: 'unauthorized',
    details: { reason: 'daemon_not_authentic' },
    message: expect.stringContaining(reason),
  };
}
