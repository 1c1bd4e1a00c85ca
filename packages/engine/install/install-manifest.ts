import { dirname, isAbsolute, join, resolve } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { readTextIfPresent } from '../storage/read-text.ts';

/** Where an installed build finds its own parts. Every path is absolute. */
export interface InstallManifest {
  manifestPath: string;
  version: string;
  /** The entry script of the command-line program, run by `nodeExecutable`. */
  cliEntry: string;
  /** The command that login-service definitions run. */
  cliCommand: string;
  nodeExecutable: string;
  playbooksDir: string;
  thirdPartyNotices: string;
  appExecutable: string | null;
  macNativeModule: string | null;
  macTeamId: string | null;
}

/** The build this process runs as. A package without a manifest knows only its playbooks. */
export type InstalledBuild = { [Field in keyof InstallManifest]: InstallManifest[Field] | null };

let installed: InstalledBuild | null = null;

/** The installed build this process belongs to, or null in a development checkout. */
export function installedBuild(): InstalledBuild | null {
  return installed;
}

export function markInstalledBuild(build: InstalledBuild | null): void {
  installed = build;
}

/** The manifest in the folder, or null when there is none. A broken one throws rather than pass for none. */
export function loadInstallManifest(dir: string): InstallManifest | null {
  const manifestPath = join(dir, 'install.json');
  const text = readTextIfPresent(manifestPath);
  return text === null ? null : parseInstallManifest(text, manifestPath);
}

/** Reads a manifest's text, or throws an error that names the manifest and the first broken rule. */
export function parseInstallManifest(text: string, manifestPath: string): InstallManifest {
  try {
    return readFields(parseObject(text), resolve(manifestPath));
  } catch (error) {
    throw new Error(`${manifestPath}: ${(error as Error).message}`);
  }
}

type Rule = (value: string, name: string, folder: string) => string;

function readFields(fields: Record<string, unknown>, manifestPath: string): InstallManifest {
  if (fields.format !== 1) {
    throw new Error(`unsupported format ${JSON.stringify(fields.format) ?? 'none'} (expected 1).`);
  }
  if (fields.product !== PRODUCT_SLUG) throw new Error(`product must be "${PRODUCT_SLUG}".`);

  const required = (name: string, rule: Rule): string => {
    const value = fields[name];
    const trimmed = typeof value === 'string' ? value.trim() : '';
    if (trimmed === '') throw new Error(`"${name}" must be a non-empty string.`);
    return rule(trimmed, name, dirname(manifestPath));
  };
  const optional = (name: string, rule: Rule): string | null =>
    fields[name] === undefined ? null : required(name, rule);

  return {
    manifestPath,
    version: required('version', anyText),
    cliEntry: required('cliEntry', relativePath),
    cliCommand: required('cliCommand', commandPath),
    nodeExecutable: required('nodeExecutable', commandPath),
    playbooksDir: required('playbooksDir', relativePath),
    thirdPartyNotices: required('thirdPartyNotices', relativePath),
    appExecutable: optional('appExecutable', commandPath),
    macNativeModule: optional('macNativeModule', commandPath),
    macTeamId: optional('macTeamId', teamId),
  };
}

const anyText: Rule = (value) => value;

const relativePath: Rule = (value, name, folder) => {
  if (isAbsolute(value)) throw new Error(`"${name}" must be relative to the manifest directory.`);
  return resolve(folder, value);
};

/** Never a bare name: it would read like a search of the executable path, which an installed build never does. */
const commandPath: Rule = (value, name, folder) => {
  if (isAbsolute(value)) return value;
  if (/^\.\.?[\\/]/.test(value)) return resolve(folder, value);
  throw new Error(`"${name}" must be an absolute path, or relative to the manifest starting with ./ or ../.`);
};

const teamId: Rule = (value, name) => {
  if (/^[A-Z0-9]{10}$/.test(value)) return value;
  throw new Error(`"${name}" must be a 10-character Apple Team ID.`);
};

function parseObject(text: string): Record<string, unknown> {
  const value = parseJson(text);
  if (value === null || typeof value !== 'object' || Array.isArray(value)) {
    throw new Error('expected a JSON object.');
  }
  return value as Record<string, unknown>;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`not valid JSON (${(error as Error).message}).`);
  }
}
