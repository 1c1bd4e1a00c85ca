import { AppError } from './errors/app-error.ts';

/** Nothing that costs money is started by the call that names it. `what` is the run: "A DataForSEO run". */
export function refuseDirectPaidRun(what: string): never {
  throw new AppError(
    'invalid_input',
    `${what} spends money, so it starts from a price preview.`,
    {},
    'Preview the price first, then confirm that preview to run exactly what it showed.',
  );
}
