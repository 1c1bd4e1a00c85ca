/*
 * Runs the steps of the Google setup in order and reports each as passed, warned, failed or
 * skipped. A step names the one it depends on and isn't tried when that one failed or was skipped.
 * Its `look` answers with a text or throws, and `take` turns either into a check, so that a
 * problem ends up in the report and doesn't end the run.
 */
import type { GoogleCheckResult } from '#shared/daemon-registry/outputs/sign-ins.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { plural } from '#shared/plain-number.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { readSetting } from '../settings/workspace-settings.ts';
import { googleError, googleProblem } from '../sources/google/google-problems.ts';
import { tryClient } from '../sources/google/google-tokens.ts';
import {
  listAnalyticsProperties,
  listSearchProperties,
  tryAnalyticsData,
} from '../sources/google/properties.ts';
import { connectedAccount } from './connected-account.ts';
import { readGoogleClient } from './google-client.ts';

type Check = GoogleCheckResult['checks'][number];

interface Step {
  id: Check['id'];
  label: string;
  /** The step without which this one can say nothing. */
  needs: Check['id'] | null;
  /** Answers what was found. A problem is thrown. */
  look: (service: ServiceContext) => Promise<string>;
}

/**
 * A step has to stand below the one it needs. checkGoogle searches only the checks already made,
 * and a need it doesn't find there holds nothing back.
 */
const STEPS: readonly Step[] = [
  { id: 'client', label: 'Google client', needs: null, look: lookAtClient },
  { id: 'client_accepted', label: 'Client accepted by Google', needs: 'client', look: askAboutClient },
  { id: 'sign_in', label: 'Sign-in', needs: 'client_accepted', look: renewAccess },
  {
    id: 'search_console_api',
    label: 'Search Console API',
    needs: 'sign_in',
    look: async (service) => inReach(await listSearchProperties(service)),
  },
  {
    id: 'analytics_admin_api',
    label: 'Analytics Admin API',
    needs: 'sign_in',
    look: async (service) => inReach(await listAnalyticsProperties(service)),
  },
  {
    id: 'analytics_data_api',
    label: 'Analytics Data API',
    needs: 'sign_in',
    // The answer itself is of no interest: not throwing is the proof.
    look: async (service) => {
      await tryAnalyticsData(service);
      return 'It answers.';
    },
  },
];

/** Goes through everything that has to work before figures can come from Google. It only reads. */
export async function checkGoogle(service: ServiceContext): Promise<GoogleCheckResult> {
  const checks: Check[] = [];
  for (const step of STEPS) {
    // The first step needs null, which matches no id, so nothing is found and it runs.
    const needed = checks.find(({ id }) => id === step.needs);
    // Each step is awaited before the next, whose turn depends on its status. When 'client' fails,
    // 'client_accepted' is skipped, then 'sign_in' because of that, and then all three APIs.
    checks.push(needed && isInTheWay(needed) ? skipped(step) : await take(step, service));
  }
  return {
    checkedAt: isoUtcNow(),
    clientSource: readSetting(service.stores.control, 'google.client_id') === null ? 'none' : 'own',
    checks,
  };
}

async function take({ id, label, look }: Step, service: ServiceContext): Promise<Check> {
  try {
    return { id, label, status: 'pass', detail: await look(service), next: null, link: null };
  } catch (error) {
    const { message, details, next = null } = toPlainAppError(error);
    // The link is taken from the details only if it is a string, and is otherwise null.
    const link = typeof details.link === 'string' ? details.link : null;
    const problem = googleProblem(error);
    // In both cases the service answers this account, so nothing is wrong with the setup.
    const status = problem === 'quota' || problem === 'nothing_in_reach' ? 'warn' : 'fail';
    return { id, label, status, detail: message, next, link };
  }
}

function skipped({ id, label }: Step): Check {
  return { id, label, status: 'skipped', detail: 'It needs what failed above.', next: null, link: null };
}

/**
 * A skipped step blocks too, which carries a failure down the whole chain. A warning doesn't
 * block.
 */
function isInTheWay({ status }: Check): boolean {
  return status === 'fail' || status === 'skipped';
}

async function lookAtClient(service: ServiceContext): Promise<string> {
  const client = await readGoogleClient(service);
  if (client) return `Your own client is saved (${client.clientId}).`;
  // Asked only when no client is complete. A sign-in without its client still fails here, because
  // its access can't be renewed without one.
  const account = await connectedAccount(service.secrets);
  if (account?.mode === 'service_account') return 'A service account needs none.';
  throw googleError('client_missing');
}

async function askAboutClient(service: ServiceContext): Promise<string> {
  const client = await readGoogleClient(service);
  // The step before has passed by now, and without a client it passes only for a service account.
  if (!client) return 'A service account needs none.';
  await tryClient(service, client);
  return 'Google knows the client and its secret.';
}

async function renewAccess({ googleAccess, secrets }: ServiceContext): Promise<string> {
  // A token from before would still work for a while after Google has ended the access.
  googleAccess.forget();
  // The token isn't used. Getting a new one is the test, and a refusal is thrown and fails the
  // step.
  await googleAccess.token();
  const account = await connectedAccount(secrets);
  return `Connected as ${account?.email ?? 'an unnamed Google account'}.`;
}

function inReach({ length }: readonly unknown[]): string {
  // Thrown although the service answered, so that `take` can make it a warning with a next step.
  if (length === 0) throw googleError('nothing_in_reach');
  return `It answers, with ${plural(length, 'property', 'properties')} that the account can read.`;
}
