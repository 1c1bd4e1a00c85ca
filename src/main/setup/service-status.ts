import type { ServiceStatusDto } from '#bridge/calls/setup-calls.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { serviceOfferCopy } from '../service-offer/offer-copy.ts';
import type { SetupHost } from './setup-host.ts';

/** How the login service stands, and what the owner said about it. */
export async function readServiceStatus(host: SetupHost): Promise<ServiceStatusDto> {
  const manager = host.loginService();
  const known = { offerAnswer: host.readOfferAnswer(), cliPath: host.cliPath() };
  if (!manager || manager.kind === 'unsupported') {
    const displayName = manager?.displayName ?? null;
    return { ...NOTHING, ...known, kind: 'unsupported', displayName, reason: noServiceReason() };
  }
  const { kind, displayName } = manager;
  try {
    const { available, installed, enabled, active, installable, reason } = await manager.status();
    const maySwitch = host.maySwitchService();
    const applies = maySwitch && available && (installed || installable);
    const missing = maySwitch ? `The ${displayName} are not installed.` : noServiceReason();
    const { message, detail, accept } = serviceOfferCopy(kind);
    return {
      ...known,
      applies,
      kind,
      displayName,
      available,
      installed,
      enabled,
      active,
      installable,
      reason: applies ? null : reason || (available ? missing : null),
      copy: { message, detail, acceptLabel: accept },
    };
  } catch (error) {
    const reason = `The ${displayName} could not be checked: ${plainErrorMessage(error)}`;
    return { ...NOTHING, ...known, kind, displayName, reason };
  }
}

const NOTHING = {
  applies: false,
  available: false,
  installed: false,
  enabled: false,
  active: null,
  installable: false,
  copy: null,
};

export function noServiceReason(): string {
  const appImage = process.platform === 'linux' ? 'from an AppImage, ' : '';
  return `This copy of the app cannot add a login service (for example when it runs ${appImage}from a development checkout or with a custom data folder).`;
}
