import { LAUNCH_AGENT_RUN_DUE_LABEL, LAUNCH_AGENT_SERVE_LABEL } from '#shared/brand.ts';
import { GENERATED_SERVICE_MARKER } from './service-manager.ts';
import { requireProgramPaths, type ServiceProgram } from './service-program.ts';
import { plistEscape } from './xml-escape.ts';

/** Homebrew's two folders come first: launchd's own search path lacks them, and git, gh or a browser may be there. */
export const LAUNCH_AGENT_PATH = '/opt/homebrew/bin:/usr/local/bin:/usr/bin:/bin:/usr/sbin:/sbin';

/** The property lists of both agents. Throws when the program has no absolute paths. */
export function renderLaunchAgentPlists(program: ServiceProgram): { serve: string; runDue: string } {
  const paths = requireProgramPaths(program, 'LaunchAgent');
  return {
    serve: plist(LAUNCH_AGENT_SERVE_LABEL, [...paths, 'serve', '--launched-by', 'launchd'], SERVE_KEYS),
    runDue: plist(
      LAUNCH_AGENT_RUN_DUE_LABEL,
      [...paths, 'run-due', '--timeout-minutes', '180'],
      RUN_DUE_KEYS,
    ),
  };
}

/** Starts at login, and again after a failure but not after a clean exit. */
const SERVE_KEYS = `	<key>RunAtLoad</key>
	<true/>
	<key>KeepAlive</key>
	<dict>
		<key>SuccessfulExit</key>
		<false/>
	</dict>
	<key>ThrottleInterval</key>
	<integer>10</integer>
	<key>ProcessType</key>
	<string>Standard</string>`;

const RUN_DUE_KEYS = `	<key>StartCalendarInterval</key>
	<dict>
		<key>Hour</key>
		<integer>6</integer>
		<key>Minute</key>
		<integer>15</integer>
	</dict>
	<key>ProcessType</key>
	<string>Background</string>`;

const plist = (label: string, args: string[], keys: string) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<!-- ${GENERATED_SERVICE_MARKER} -->
<plist version="1.0">
<dict>
	<key>Label</key>
	<string>${label}</string>
	<key>ProgramArguments</key>
	<array>
${args.map((arg) => `		<string>${plistEscape(arg)}</string>`).join('\n')}
	</array>
${keys}
	<key>EnvironmentVariables</key>
	<dict>
		<key>NODE_ENV</key>
		<string>production</string>
		<key>PATH</key>
		<string>${LAUNCH_AGENT_PATH}</string>
	</dict>
</dict>
</plist>
`;
