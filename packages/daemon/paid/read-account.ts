import { AppError } from '#shared/errors/app-error.ts';
import { accountOf, type DataForSeoLogin, readDataForSeoLogin } from '../auth/dataforseo-login.ts';
import type { ServiceContext } from '../service-context.ts';
import { accountProblem, askDataForSeo } from '../sources/dataforseo/ask-dataforseo.ts';
import { wordsOf } from './fates.ts';
import { savePriceList } from './price/prices.ts';

export interface Account {
  balanceMicros: number | null;
  /** Whether it told the prices that it has been given. They go before the public ones from then on. */
  ownPrices: boolean;
}

/** Asks for the account at the provider, which costs nothing. */
export async function readAccount(
  { http, stores, secrets }: ServiceContext,
  login: DataForSeoLogin,
  signal: AbortSignal,
): Promise<Account> {
  const { code, message, tasks } = await askDataForSeo(http, login, 'appendix/user_data', { signal });
  const problem = accountProblem(code) ?? accountProblem(tasks[0]?.status_code ?? code);
  if (problem) throw problem;
  const account = tasks[0]?.result?.[0] as { money?: { balance?: unknown } } | undefined;
  if (!account) throw new AppError('provider_unavailable', wordsOf(code, message));
  const balance = account.money?.balance;
  // Another account may have been saved meanwhile, which has prices of its own.
  const saved = await readDataForSeoLogin(secrets);
  const isSaved = saved !== null && accountOf(saved) === accountOf(login);
  return {
    balanceMicros: typeof balance === 'number' ? Math.round(balance * 1_000_000) : null,
    ownPrices: isSaved && savePriceList(stores.control, account),
  };
}

/** Learns what the account pays, while everything else goes on. Without it, the prices known before hold. */
export async function learnPrices(service: ServiceContext): Promise<void> {
  try {
    const login = await readDataForSeoLogin(service.secrets);
    if (login) await readAccount(service, login, service.stopping);
  } catch (error) {
    if (service.stopping.aborted) return;
    service.log.warn(`What the DataForSEO account pays could not be read: ${error}`);
  }
}
