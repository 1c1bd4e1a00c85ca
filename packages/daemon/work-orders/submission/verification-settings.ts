/*
 * Lays a partial change over a site's stored build check settings, cleans the result, checks it as
 * a whole and saves it. The stored settings are the starting point, so the rules also apply to
 * values that the caller did not send. A broken rule throws before the write, which leaves the
 * stored settings as they were.
 */
import { getSiteVerification, saveSiteVerification } from '#engine/storage/control/site-verification.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { Stored } from '../../service-context.ts';
import { requireSite } from '../../sites/require-site.ts';
import { looksSecret } from './build/build-environment.ts';

const SHORTEST_MS = 10_000;
const LONGEST_MS = HOUR_MS;

/** Changes only what is given. Variables that look like secrets are left out: a build is an agent's program. */
export function changeVerification(
  { stores }: Stored,
  { siteUid, ...change }: DaemonInput<'verification.set'>,
): SiteVerificationSettings {
  requireSite(stores.workspace, { siteUid });
  const before = getSiteVerification(stores.control, siteUid);
  // With nothing but the site given, nothing is written and updatedAt keeps its time.
  if (Object.keys(change).length === 0) return before;
  const settings = { ...before, ...change, updatedAt: isoUtcNow() };
  // This runs on the merged list, so a name that was stored earlier is dropped too. No error tells
  // of it: the caller sees it only in the returned list.
  settings.envAllowlist = settings.envAllowlist.filter((name) => !looksSecret(name));
  // A blank name turns into null, which the check below accepts: '  ' is trimmed to '' and then
  // becomes null, while ' main ' is kept as 'main'.
  settings.baseBranch = settings.baseBranch?.trim() || null;
  check(settings);
  saveSiteVerification(stores.control, settings);
  return settings;
}

/** None of these may be taken for an option or lead anywhere else, wherever it ends up. */
function check({ scripts, timeoutMs, envAllowlist, baseBranch, ciRepo, ciChecks }: SiteVerificationSettings) {
  // 'my.repo' passes; '-x', '.' and '..' do not.
  const isPlainPart = (part: string) => /^[\w.-]+$/.test(part) && !/^-|^\.{1,2}$/.test(part);
  const rules: [field: string, isSound: boolean, message: string][] = [
    ['scripts', scripts.length <= 8 && scripts.every((name) => /^[\w:.][\w:.-]{0,63}$/.test(name)), SCRIPTS],
    [
      'timeoutMs',
      timeoutMs >= SHORTEST_MS && timeoutMs <= LONGEST_MS,
      'A build may take 10 seconds to an hour.',
    ],
    ['envAllowlist', envAllowlist.every((name) => /^[A-Z][A-Z0-9_]{0,63}$/.test(name)), VARIABLES],
    ['baseBranch', baseBranch === null || isBranch(baseBranch), 'This is no name that a branch can have.'],
    [
      'ciRepo',
      ciRepo === null || (ciRepo.split('/').length === 2 && ciRepo.split('/').every(isPlainPart)),
      'A repository on GitHub is named as owner/name.',
    ],
    [
      'ciChecks',
      ciChecks.length <= 32 && ciChecks.every((name) => name.trim() !== ''),
      'A check needs a name.',
    ],
  ];
  // The rules are tried in the order of the list and only the first broken one is reported, with
  // its field.
  const broken = rules.find(([, isSound]) => !isSound);
  if (broken) throw new AppError('invalid_input', broken[2], { field: broken[0] });
}

const SCRIPTS = 'Name up to 8 scripts as the package file does.';
const VARIABLES = 'Environment variables are named in capitals, such as PUBLIC_URL.';

function isBranch(name: string): boolean {
  const isPlain = /^[^\s~^:?*[\\\x00-\x1F\x7F]{1,200}$/.test(name);
  // 'feature/login' passes, while '-x', 'a..b', 'a/.b', 'a//b', 'a/' and 'a.lock' are refused.
  return isPlain && !/^[-/]|\.\.|@\{|\/\.|^\.|\/\/|[./]$|\.lock$/.test(name);
}
