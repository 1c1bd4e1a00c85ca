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
case "$2" in
  show)
    [ -f "$units/$3" ] || { echo LoadState=not-found; exit; }
    [ -f "$HOME/enabled" ] && state=enabled || state=disabled
    printf 'LoadState=loaded\\nActiveState=active\\nUnitFileState=%s\\nFragmentPath=%s\\n' "$state" "$units/$3" ;;
  enable)
    touch "$HOME/enabled"
    sh -c "exec $(sed -n 's/^ExecStart=//p' "$units/drumel-serve.service")" > /dev/null 2>&1 &
    echo $! > "$HOME/pid" ;;
  disable)
    rm "$HOME/enabled"
    kill "$(cat "$HOME/pid")" ;;
esac
`;
