/*
 * Feeds the decoder hand-cut chunks and checks what comes out, and in which order. Messages and
 * reports of oversized ones go into one list, so their order relative to each other is checked
 * too. The envelope reader is also tried by itself, as is the size that the sending end counts.
 */
import { expect, test } from 'vitest';
import { NdjsonFrameDecoder, type OversizedFrame, sniffFrameEnvelope } from './frame-decoder.ts';
import { encodeFrame, MAX_SOCKET_FRAME_BYTES } from './wire-messages.ts';

function decoder(maxFrameBytes?: number) {
  const received: (string | OversizedFrame)[] = [];
  const frames = new NdjsonFrameDecoder({
    ...(maxFrameBytes && { maxFrameBytes }),
    onFrame: (text) => received.push(text),
    onOversizedFrame: (frame) => received.push(frame),
  });
  return { received, frames };
}

test('lines become messages however they are cut, and blank ones are skipped', () => {
  const { received, frames } = decoder();
  const bytes = Buffer.from('{"a":1}\r\n\n \t\n{"b":"€"}\n{"c":3}');
  // Byte by byte, the three bytes of the euro sign arrive apart and must still decode as one
  // character.
  for (const byte of bytes) frames.push(Buffer.of(byte));
  expect(received).toEqual(['{"a":1}', '{"b":"€"}']);
  // The 7 bytes of {"c":3} wait here, since no line feed has ended them.
  expect(frames.bufferedBytes).toBe(7);
  frames.push(Buffer.from('\n4\n5\n'));
  expect(received.slice(2)).toEqual(['{"c":3}', '4', '5']);
});

test('a message of the limit passes; one byte more drops only that message', () => {
  const { received, frames } = decoder();
  const largest = Buffer.alloc(MAX_SOCKET_FRAME_BYTES, 'x');
  frames.push(largest);
  frames.push(Buffer.from('\n'));
  expect((received.pop() as string).length).toBe(MAX_SOCKET_FRAME_BYTES);
  frames.push(Buffer.from('{"type":"response","id":42,"ok":true,"result":{"id":7,"method":"sites.list"'));
  frames.push(largest);
  // Going over the limit releases what was held. The short head kept for the id isn't counted.
  expect(frames.bufferedBytes).toBe(0);
  frames.push(Buffer.from('}}\n{"next":1}\n'));
  // 75 bytes came before the large chunk and 2 after it, hence 77. The method is null because the
  // only one stands inside the result, where it isn't looked for.
  expect(received).toEqual([{ bytes: MAX_SOCKET_FRAME_BYTES + 77, id: 42, method: null }, '{"next":1}']);
});

// An id needs 1 to 15 digits and then a comma or brace: without one, as in the last row, the
// number may have been cut short. A method must begin with a letter and hold no space.
test.each([
  ['{"type":"request","id":7,"method":"sites.list","params":{"id":8}}', 7, 'sites.list'],
  ['{ "id" : 7 , "method" : "sites.list" }', 7, 'sites.list'],
  ['{"type":"event","event":{"id":3,"method":"a"}}', null, null],
  ['{"id":-7,"method":"1a"}', null, null],
  ['{"id":"7","method":"a b"}', null, null],
  ['{"id":1234567890123456,"x":1}', null, null],
  ['{"id":7', null, null],
])('the envelope of %s', (head, id, method) => {
  expect(sniffFrameEnvelope(head)).toEqual({ id, method });
});

test('the size of a message counts bytes, not characters, and not its line feed', () => {
  const { line, bytes } = encodeFrame({ type: 'request', id: 1, method: 'sites.get', params: '€\n' });
  expect(line).toBe('{"type":"request","id":1,"method":"sites.get","params":"€\\n"}\n');
  // The euro sign is one character but three bytes, which adds 2; the uncounted line feed takes 1
  // away.
  expect(bytes).toBe(line.length + 1);
});
