import { createHash } from 'node:crypto';
import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { readForm } from '#shared/read-form.ts';
import type { SecretStore } from '../secrets/secret-store.ts';
import { SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';
import { askDataForSeo, WRONG_LOGIN } from '../sources/dataforseo/ask-dataforseo.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';

const loginForm = z.object({ login: z.string(), password: z.string() });
export type DataForSeoLogin = z.infer<typeof loginForm>;

/** Whoever saves the login waits for it. */
const LONGEST_WAIT_MS = 15_000;

/** Answers whether DataForSEO was there to say that it accepts the login. */
export async function saveDataForSeoLogin(service: ServiceContext, login: DataForSeoLogin): Promise<boolean> {
  const saved = { login: login.login.trim(), password: login.password };
  if (saved.login === '' || saved.password.trim() === '') {
    throw new AppError('invalid_input', 'DataForSEO needs both the login and the API password.', {
      field: saved.login === '' ? 'login' : 'password',
    });
  }
  const isChecked = await refuseWrongLogin(service, saved);
  // One entry, so that a login never stands beside another login's password.
  await saveSecret(service, SECRETS.dataforseo, JSON.stringify(saved));
  return isChecked;
}

/** Asking costs nothing. Where nobody answers, the login may well be right: then the answer is false. */
async function refuseWrongLogin(
  { http, stopping }: ServiceContext,
  login: DataForSeoLogin,
): Promise<boolean> {
  let code: number;
  try {
    const options = { signal: stopping, timeoutMs: LONGEST_WAIT_MS };
    ({ code } = await askDataForSeo(http, login, 'appendix/user_data', options));
  } catch (error) {
    if (error instanceof HttpFailure) return false;
    throw error;
  }
  // From 50000 on the fault is at its own end.
  if (code !== WRONG_LOGIN) return code < 50_000;
  throw new AppError(
    'unauthorized',
    'DataForSEO does not accept this login, so it was not saved.',
    { reason: 'dataforseo_login_refused', code },
    'Copy the API login and the API password from the API access page at DataForSEO: the password is not the one of your account there.',
  );
}

export async function readDataForSeoLogin(secrets: SecretStore): Promise<DataForSeoLogin | null> {
  return readForm(loginForm, await secrets.read(SECRETS.dataforseo));
}

/** The same for the same account, whatever its password, and tells nobody whose it is. */
export function accountOf({ login }: DataForSeoLogin): string {
  return createHash('sha256').update(login.toLowerCase()).digest('hex').slice(0, 16);
}
