// The command-line program. An installed build has its manifest in the folder above its bundles.
import { join } from 'node:path';
import { loadInstallManifest, markInstalledBuild } from '#engine/install/install-manifest.ts';
import { runCommandLine } from './run-command-line.ts';

markInstalledBuild(loadInstallManifest(join(import.meta.dirname, '../..')));
await runCommandLine(process.argv.slice(2));
