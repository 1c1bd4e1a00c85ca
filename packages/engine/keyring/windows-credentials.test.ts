import { expect, test } from 'vitest';
import { CREDENTIAL_LINES_SCRIPT, CREDENTIAL_SCRIPT } from './windows-credentials.ts';

test('the scripts fit on a command line, and no secret comes near one', () => {
  for (const script of [CREDENTIAL_SCRIPT, CREDENTIAL_LINES_SCRIPT]) {
    const encoded = Buffer.from(script, 'utf16le').toString('base64');
    expect(encoded.length).toBeLessThan(32_000);
    expect(script).not.toMatch(/\$args|undefined|\[object/);
    const count = (text: string) => script.split(text).length;
    expect([count('{'), count('(')]).toEqual([count('}'), count(')')]);
    // The end of what C# reads has to begin its line.
    expect(script).toMatch(/@'\n.*\n'@\n/s);
  }
  expect(CREDENTIAL_SCRIPT).toContain("if ($null -eq $request.userName) { 'Drumel' }");
  expect(CREDENTIAL_LINES_SCRIPT).toContain('catch {\n    $code = 5\n');
});
