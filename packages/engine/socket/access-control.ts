import { PRODUCT_NAME } from '#shared/brand.ts';
import type { MacNative } from '../keyring/mac-native.ts';
import { createLinuxPeerUidVerifier } from './linux-peer.ts';
import { createDarwinPeerUidVerifier } from './mac-peer.ts';
import { type PeerVerifier, peerRefused } from './peer-verifier.ts';

/** How the service's socket is kept to its owner: the service checks its peers, or both ends run the key handshake. */
export type SocketAccessControl =
  { peerVerifier: PeerVerifier; handshake: false } | { peerVerifier: null; handshake: true };

/** Both ends ask here, so that they agree. */
export function selectSocketAccessControl(
  platform: string,
  socketPath: string,
  loadMacNative?: () => MacNative | null,
): SocketAccessControl {
  if (clientUsesHandshake(platform)) return { peerVerifier: null, handshake: true };
  return { peerVerifier: verifierFor(platform, socketPath, loadMacNative), handshake: false };
}

/** A named pipe cannot be kept to one user. */
export function clientUsesHandshake(platform: string = process.platform): boolean {
  return platform === 'win32';
}

export function createRefusingPeerVerifier(platform: string): PeerVerifier {
  return {
    check: () => 'refused',
    async verify() {
      throw peerRefused(
        `${PRODUCT_NAME} has no way to check who is connecting to its daemon on this platform (${platform}); connection refused.`,
      );
    },
  };
}

function verifierFor(
  platform: string,
  socketPath: string,
  loadMacNative?: () => MacNative | null,
): PeerVerifier {
  switch (platform) {
    case 'linux':
      return createLinuxPeerUidVerifier();
    case 'darwin':
      return createDarwinPeerUidVerifier(socketPath, loadMacNative);
    default:
      return createRefusingPeerVerifier(platform);
  }
}
