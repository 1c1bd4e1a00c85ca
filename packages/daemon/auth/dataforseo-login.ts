import { createHash } from 'node:crypto';
import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { readForm } from '#shared/read-form.ts';
import type { SecretStore } from '../secrets/secret-store.ts';
import { SECRETS, saveSecret } from '../secrets/workspace-secrets.ts';
import type { ServiceContext } from '../service-context.ts';

const loginForm = z.object({ login: z.string(), password: z.string() });
export type DataForSeoLogin = z.infer<typeof loginForm>;

export async function saveDataForSeoLogin(service: ServiceContext, login: DataForSeoLogin): Promise<void> {
  const saved = { login: login.login.trim(), password: login.password };
  if (saved.login === '' || saved.password.trim() === '') {
    throw new AppError('invalid_input', 'DataForSEO needs both the login and the API password.', {
      field: saved.login === '' ? 'login' : 'password',
    });
  }
  // One entry, so that a login never stands beside another login's password.
  await saveSecret(service, SECRETS.dataforseo, JSON.stringify(saved));
}

export async function readDataForSeoLogin(secrets: SecretStore): Promise<DataForSeoLogin | null> {
  return readForm(loginForm, await secrets.read(SECRETS.dataforseo));
}

/** The same for the same account, whatever its password, and tells nobody whose it is. */
export function accountOf({ login }: DataForSeoLogin): string {
  return createHash('sha256').update(login.toLowerCase()).digest('hex').slice(0, 16);
}
