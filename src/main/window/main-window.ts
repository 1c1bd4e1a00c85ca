import { BRIDGE_GLOBAL } from '#bridge/transport.ts';
import { ownCommand } from '#engine/install/own-command.ts';
import { APP_ORIGIN } from '#shared/app-origin.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { userHome } from '#shared/errors/user-paths.ts';
import type { BridgeOptions } from '#shell/window/bridge.ts';
import type { TakeDownload } from '#shell/window/downloads.ts';
import type { WindowOptions } from '#shell/window/shell-window.ts';
import { bridgeScript } from '../../bridge-script/bridge-script.ts';
import { type AppProtocolSources, serveAppProtocol } from './app-protocol.ts';

export type MainWindowSources = AppProtocolSources & {
  /** Settles once those files are there. */
  prepared: WindowOptions['ready'];
  /** Takes the page from here instead of from its built files. */
  devServerUrl?: string | undefined;
  onCall: BridgeOptions['onCall'];
  /** Takes the files that the page offers for download. */
  onDownload: TakeDownload;
};

/** The window that shows the application. It reaches nothing but its own files and the bridge. */
export function mainWindowOptions({
  devServerUrl,
  onCall,
  onDownload,
  ...sources
}: MainWindowSources): WindowOptions {
  return {
    title: PRODUCT_NAME,
    background: '#07080a',
    size: { width: 1440, height: 900 },
    minSize: { width: 960, height: 640 },
    onDownload,
    bridge: { global: BRIDGE_GLOBAL, script: bridgeScript, onCall },
    ...(devServerUrl ? fromDevServer(devServerUrl) : fromBuiltFiles(sources)),
  };
}

function fromBuiltFiles({
  prepared,
  ...sources
}: Omit<MainWindowSources, 'onCall' | 'onDownload'>): Pick<WindowOptions, 'address' | 'ready' | 'source'> {
  const serve = (url: string) => serveAppProtocol(url, sources);
  const page = new URLSearchParams({ command: ownCommand(userHome()) });
  return { address: `${APP_ORIGIN}/?${page}`, ready: prepared, source: { serve } };
}

/** Its own port and no other: pages, and the socket through which it tells of changes. */
function fromDevServer(address: string): Pick<WindowOptions, 'address' | 'source'> {
  const { origin } = new URL(address);
  const allowed = [origin, origin.replace(/^http/, 'ws')];
  return { address, source: { allows: (url) => allowed.includes(URL.parse(url)?.origin ?? '') } };
}
