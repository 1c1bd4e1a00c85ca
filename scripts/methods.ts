// Prints the service's methods as tab-separated lines: name, read-only, long-running, owner-only, input.
import { daemonInputSchemas } from '#shared/daemon-registry/daemon-input-schemas.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { DAEMON_METHOD_FLAGS } from '#shared/daemon-registry/daemon-methods.ts';
import { DAEMON_METHOD_NAMES } from '#shared/daemon-registry/method-names.ts';

for (const method of DAEMON_METHOD_NAMES) {
  const { readOnly, longRunning, ownerOnly } = DAEMON_METHOD_FLAGS[method];
  console.log([method, readOnly, longRunning, ownerOnly, inputKind(method)].join('\t'));
}

function inputKind(method: DaemonMethod): 'none' | 'optional' | 'required' {
  const input = daemonInputSchemas[method];
  if (input.type === 'undefined') return 'none';
  return input.safeParse(undefined).success ? 'optional' : 'required';
}
