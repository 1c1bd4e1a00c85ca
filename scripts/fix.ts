// Formats the sources and applies the lint's safe fixes.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

const biome = join('node_modules', '.bin', 'biome');
const result = spawnSync(biome, ['check', '--write', ...process.argv.slice(2)], { stdio: 'inherit' });
process.exit(result.status ?? 1);
