import { DEFAULT_MCP_PORT, PRODUCT_SLUG } from '#shared/brand.ts';

export interface DevOverrides {
  userData: string | undefined;
  /** Serves the window's page in place of its built files. */
  devServerUrl: string | undefined;
  dataDir: string | undefined;
  socketPath: string | undefined;
  mcpPort: number;
}

/** What the environment changes in a development checkout. An installed build ignores all of it. */
export function readDevOverrides(env: NodeJS.ProcessEnv, isInstalled: boolean): DevOverrides {
  const read = (name: string) =>
    (!isInstalled && env[`${PRODUCT_SLUG.toUpperCase()}_${name}`]?.trim()) || undefined;
  return {
    userData: read('USER_DATA'),
    devServerUrl: read('DEV_SERVER_URL'),
    dataDir: read('DATA_DIR'),
    socketPath: read('DAEMON_SOCKET'),
    mcpPort: Number.parseInt(read('MCP_PORT') ?? '', 10) || DEFAULT_MCP_PORT,
  };
}
