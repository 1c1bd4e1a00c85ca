import { CLI_NAME } from '#shared/brand.ts';

/** What runs the command line here. The main process puts it into the page's address, since a checkout needs npm for it. */
export const OWN_COMMAND = new URLSearchParams(globalThis.location?.search).get('command') ?? CLI_NAME;
