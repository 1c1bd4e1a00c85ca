import type { BridgeInput } from '#bridge/bridge-types.ts';
import type { SiteVerificationSettings } from '#shared/daemon-registry/build-verification.ts';
import { MINUTE_MS } from '#shared/durations.ts';

/** The settings as they stand in the form: lists as text, and no repository as an empty one */
export interface VerificationDraft {
  ciRepo: string;
  ciChecks: string;
  localBuild: boolean;
  scripts: string;
  minutes: string;
  envNames: string;
  baseBranch: string;
}

/** Until the settings have been read */
export const FIRST_DRAFT: VerificationDraft = {
  ciRepo: '',
  ciChecks: '',
  localBuild: false,
  scripts: 'check, build',
  minutes: '5',
  envNames: '',
  baseBranch: '',
};

export function toDraft(settings: SiteVerificationSettings): VerificationDraft {
  return {
    ciRepo: settings.ciRepo ?? '',
    ciChecks: settings.ciChecks.join(', '),
    localBuild: settings.localBuild,
    scripts: settings.scripts.join(', '),
    minutes: String(Math.round(settings.timeoutMs / MINUTE_MS)),
    envNames: settings.envAllowlist.join(', '),
    baseBranch: settings.baseBranch ?? '',
  };
}

/** What is saved. A time limit that is none leaves the saved one as it is. */
export function toSettings(siteUid: string, draft: VerificationDraft): BridgeInput<'verification.set'> {
  const minutes = Number(draft.minutes);
  const ciRepo = draft.ciRepo.trim() || null;
  return {
    siteUid,
    localBuild: draft.localBuild,
    scripts: splitList(draft.scripts),
    ...(Number.isFinite(minutes) && minutes > 0 && { timeoutMs: Math.round(minutes * MINUTE_MS) }),
    envAllowlist: splitList(draft.envNames),
    baseBranch: draft.baseBranch.trim() || null,
    ciProvider: ciRepo === null ? null : 'github_checks',
    ciRepo,
    ciChecks: ciRepo ? splitChecks(draft.ciChecks) : [],
  };
}

function splitList(text: string): string[] {
  return text.split(/[\s,]+/).filter(Boolean);
}

/** The code host's checks have names of several words. */
function splitChecks(text: string): string[] {
  return text
    .split(/[\r\n,]+/)
    .map((name) => name.trim())
    .filter(Boolean);
}
