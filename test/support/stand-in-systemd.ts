import { mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * A login of its own below a folder, with a systemd that starts what its unit files say. Gives the environment for
 * programs that are to live there.
 */
export function standInLogin(home: string): NodeJS.ProcessEnv {
  const bin = join(home, 'bin');
  mkdirSync(bin);
  for (const [name, script] of Object.entries({ systemctl: SYSTEMCTL, loginctl: 'echo no' })) {
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}`, { mode: 0o700 });
  }
  return {
    HOME: home,
    PATH: bin + delimiter + process.env.PATH,
    XDG_CONFIG_HOME: join(home, 'config'),
    XDG_DATA_HOME: join(home, 'data'),
    XDG_STATE_HOME: join(home, 'state'),
    XDG_RUNTIME_DIR: join(home, 'run'),
    DRUMEL_DATA_DIR: '',
  };
}

const SYSTEMCTL = `
units="$XDG_CONFIG_HOME/systemd/user"
serve="$units/drumel-serve.service"
start() {
  sed -n 's/^ConditionPathExists=//p' "$serve" | while read -r path; do [ -e "$path" ] || exit 1; done || return 0
  sh -c "exec $(sed -n 's/^ExecStart=//p' "$serve")" > /dev/null 2>&1 &
  echo $! > "$HOME/pid"
}
case "$2" in
  show)
    [ -f "$units/$3" ] || { echo LoadState=not-found; exit; }
    [ -f "$HOME/enabled" ] && state=enabled || state=disabled
    [ -e "/proc/$(cat "$HOME/pid")/exe" ] && active=active || active=inactive
    printf 'LoadState=loaded\\nActiveState=%s\\nUnitFileState=%s\\nFragmentPath=%s\\n' $active $state "$units/$3" ;;
  enable)
    touch "$HOME/enabled"
    start ;;
  start) start ;;
  disable)
    rm "$HOME/enabled"
    kill "$(cat "$HOME/pid")" ;;
esac
`;
