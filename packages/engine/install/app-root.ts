import { findPackageJSON } from 'node:module';
import { dirname } from 'node:path';

/**
 * The folder of the whole application, whether we run from sources, from a bundle or installed. On Windows Node.js puts a
 * prefix before its path that no terminal takes.
 */
export const APP_ROOT = dirname(findPackageJSON(import.meta.url)!.replace(/^\\\\\?\\/, ''));
