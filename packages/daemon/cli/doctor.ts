import { logPathFor } from '#engine/daemon/log-paths.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import { columns } from './columns.ts';
import { command } from './command.ts';
import { checkBrowser } from './doctor/check-browser.ts';
import { checkDataDir } from './doctor/check-data-dir.ts';
import { checkKeyring } from './doctor/check-keyring.ts';
import { checkLoginService } from './doctor/check-login-service.ts';
import { checkService } from './doctor/check-service.ts';
import { checkStores } from './doctor/check-stores.ts';
import type { Finding } from './doctor/finding.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, workspaceOptions } from './workspace-options.ts';

/** Needs no service: it is for when none can start. */
export default command({
  options: { ...jsonOption, ...workspaceOptions },
  async run(values) {
    const target = targetOf(values);
    const service = await checkService(target);
    const findings = [
      checkDataDir(target.dataDir),
      service,
      checkStores(target.dataDir),
      await checkKeyring(service.state === 'ok' ? target : null),
      await checkLoginService(),
      checkBrowser(),
    ].filter((finding) => finding !== null);
    printAnswer(findings, values, (found) => `${inWords(found)}\n\nLog: ${logPathFor(target.dataDir)}`);
    if (findings.some(({ state }) => state === 'problem')) process.exitCode = 1;
  },
});

function inWords(findings: Finding[]): string {
  const heads = columns(findings.map(({ state, about, text }) => [state, about, text])).split('\n');
  return withoutUserPaths(
    findings
      .map(({ next }, index) => [heads[index], ...next.map((line) => `         ${line}`)].join('\n'))
      .join('\n'),
  );
}
