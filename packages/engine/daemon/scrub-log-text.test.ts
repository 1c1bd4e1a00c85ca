import { homedir } from 'node:os';
import { expect, test } from 'vitest';
import { scrubLogText } from './scrub-log-text.ts';

test.each([
  ['token dml_o_abc-123 and dml_p_abcdef', 'token dml_[redacted] and dml_[redacted]'],
  ['Authorization: Bearer dml_o_abcdef', 'Authorization: Bearer dml_[redacted]'],
  ['bearer abc.defg', 'bearer [redacted]'],
  ['bearer abcdefg', 'bearer abcdefg'],
  ['Basic b3duZXI6c2VjcmV0cGFzcw==', 'Basic [redacted]'],
  ['Basic information, basic authentication', 'Basic information, basic authentication'],
  ['ya29.a0Af_x-y.z', 'ya29.[redacted]'],
  ['1//0gabcdefghijklmnopqrst', '[redacted-refresh-token]'],
  ['https://x/?key=AIzaSyA-1234567890_bcdefghijklmnopqrstu', 'https://x/?key=AIza[redacted]'],
  [
    'x-goog-api-key: abc-1234 and {"X-Goog-Api-Key":"ab cd"}',
    'x-goog-api-key: [redacted] and {"X-Goog-Api-Key":"[redacted]"}',
  ],
  ['{"password":"abc","x":"long enough"}', '{"password":"abc","x":"long enough"}'],
  ['{"password":"ab, c d\\"e}","x":1}', '{"password":"[redacted]","x":1}'],
  ['{\\"clientSecret\\":\\"ab, cd\\",\\"x\\":1}', '{\\"clientSecret\\":\\"[redacted]\\",\\"x\\":1}'],
  ["{ apiKey: 'ab, cd', x: 1 }", "{ apiKey: '[redacted]', x: 1 }"],
  ['passphrase = "cut off here', 'passphrase = "[redacted]'],
  ['?ACCESS_TOKEN=abcd&x=1 token=abc', '?ACCESS_TOKEN=[redacted]&x=1 token=abc'],
  ['https://me:p:w@host/a and https://host:80/me@x', 'https://me:[redacted]@host/a and https://host:80/me@x'],
  [`${homedir()}/x.db`, '~/x.db'],
])('%s is shown as %s', (text, shown) => {
  expect(scrubLogText(text)).toBe(shown);
});
