import { AppError } from '#shared/errors/app-error.ts';
import { type DataForSeoLogin, readDataForSeoLogin } from '../auth/dataforseo-login.ts';
import type { ServiceContext } from '../service-context.ts';

/** Without a login nothing is ever sent. */
export async function requireDataForSeoLogin({ secrets }: ServiceContext): Promise<DataForSeoLogin> {
  const login = await readDataForSeoLogin(secrets);
  if (login) return login;
  throw new AppError(
    'unauthorized',
    'No DataForSEO login is saved, so nothing was sent.',
    { reason: 'dataforseo_login_missing' },
    'Save the API login in Settings › Paid data and spend limits, then try again.',
  );
}
