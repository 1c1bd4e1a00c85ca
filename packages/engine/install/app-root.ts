import { findPackageJSON } from 'node:module';
import { dirname } from 'node:path';

/** The folder of the whole application, whether we run from sources, from a bundle or installed. */
export const APP_ROOT = dirname(findPackageJSON(import.meta.url)!);
