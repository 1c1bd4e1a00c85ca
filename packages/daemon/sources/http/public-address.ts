import { BlockList, isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';

/** The networks that aren't the public internet, as the registries of special addresses list them. */
const SPECIAL_IPV4 = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.88.99.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 4],
  ['240.0.0.0', 4],
] as const;

/** Inside the range of public IPv6 addresses. Two of them lead on to any IPv4 address. */
const SPECIAL_IPV6 = [
  ['2001::', 23],
  ['2001:db8::', 32],
  ['2002::', 16],
  ['3fff::', 20],
] as const;

/** A phone's hotspot may reach IPv4 hosts only through these addresses, which end in the host's own. */
const NAT64 = '64:ff9b::';

const publicIpv6 = new BlockList();
publicIpv6.addSubnet('2000::', 3, 'ipv6');
publicIpv6.addSubnet(NAT64, 96, 'ipv6');

const special = new BlockList();
for (const [network, prefix] of SPECIAL_IPV4) {
  special.addSubnet(network, prefix, 'ipv4');
  special.addSubnet(`${NAT64}${network}`, 96 + prefix, 'ipv6');
}
for (const [network, prefix] of SPECIAL_IPV6) special.addSubnet(network, prefix, 'ipv6');

/** Whether an address belongs to somebody on the internet, and not to this computer or the network around it. */
export function isPublicAddress(address: string): boolean {
  const family = isIPv4(address) ? 'ipv4' : 'ipv6';
  if (family === 'ipv6' && !publicIpv6.check(address, family)) return false;
  return !special.check(address, family) && !ownNetworks().check(address, family);
}

/** Every device of a home has a public IPv6 address, and whoever is asked for a page learns ours. */
function ownNetworks(): BlockList {
  const own = new BlockList();
  for (const { address, family, internal } of Object.values(networkInterfaces()).flatMap(
    (all) => all ?? [],
  )) {
    if (family === 'IPv4') own.addAddress(address, 'ipv4');
    else if (!internal) own.addSubnet(address, 64, 'ipv6');
  }
  return own;
}
