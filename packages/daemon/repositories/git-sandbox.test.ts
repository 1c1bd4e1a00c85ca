import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { codeIn } from '#test/support/code-in.ts';
import { readCode } from '#test/support/read-code.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';

test.skipIf(process.platform === 'win32')(
  'a git that the owner has installed is the one that reads',
  async () => {
    const { folder } = new SiteRepository({ 'a.md': '' });
    const own = temporaryFolder();
    const program = `#!/bin/sh\nfor last; do :; done\n[ "$last" = --version ] && exec echo 'git version 99'
[ "$last" = own ] && exec echo mine\nPATH=\${PATH#*:} exec git "$@"\n`;
    writeFileSync(join(own, 'git'), program, { mode: 0o755 });
    vi.stubEnv('PATH', `${own}${delimiter}${process.env.PATH}`);
    expect(await readCode(await codeIn(folder), 'rev-parse', 'own')).toBe('mine\n');
  },
);
