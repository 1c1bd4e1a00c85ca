import { PRODUCT_NAME } from '../brand.ts';
import { AppError } from './app-error.ts';

/** The honest refusal of what this version can't do yet. */
export function notBuilt(what: string): AppError {
  return new AppError(
    'conflict',
    `This version of ${PRODUCT_NAME} can't do that yet (${what}).`,
    { reason: 'not_built' },
    'Nothing was changed. It comes with a later version.',
  );
}
