/** Every name the product goes by. Other code derives its names from these. */

export const PRODUCT_NAME = 'Drumel';
export const PRODUCT_SLUG = 'drumel';
export const CLI_NAME = 'drumel';
export const PUBLISHER_NAME = 'Tolvo';

/** Two made-up sites to explore in a browser. Until the product has a web site, its name is one that nobody can own. */
export const DEMO_ADDRESS = `https://${PRODUCT_SLUG}.example/demo/`;

/** Fixed for good: macOS and Windows treat another id as another application. */
export const APP_ID = 'au.tolvo.drumel';

export const LINUX_INSTALL_DIR = `/opt/${PRODUCT_SLUG}`;
export const LAUNCH_AGENT_SERVE_LABEL = `${APP_ID}.serve`;
export const LAUNCH_AGENT_RUN_DUE_LABEL = `${APP_ID}.run-due`;
export const SCHEDULED_TASK_SERVE_NAME = `${PRODUCT_NAME}Daemon`;
export const SCHEDULED_TASK_RUN_DUE_NAME = `${PRODUCT_NAME}RunDue`;
export const KEYRING_APPLICATION = PRODUCT_NAME;

export const TOKEN_PREFIX_OWNER = 'dml_o_';
export const TOKEN_PREFIX_PROFILE = 'dml_p_';
export const DEFAULT_MCP_PORT = 43287;
export const DAEMON_SOCKET_NAME = 'daemon.sock';
export const DEEP_LINK_SCHEME = PRODUCT_SLUG;
