import type { z } from 'zod';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { daemonOutputSchemas } from '#shared/daemon-registry/daemon-output-schemas.ts';
import { AppError } from '#shared/errors/app-error.ts';

/**
 * Holds an answer against its method's shape, as it will arrive at the other end. For development and tests:
 * the schemas take time to load, and a large answer takes time to check.
 */
export function checkAnswer(method: DaemonMethod, answer: unknown): void {
  const schema: z.ZodType = daemonOutputSchemas[method];
  const arriving = JSON.parse(JSON.stringify(answer ?? null));
  const { error } = schema.safeParse(arriving);
  if (!error) return;
  const problems = error.issues.slice(0, 5).map(({ path, message }) => `${path.join('.')}: ${message}`);
  throw new AppError('internal', `The answer of ${method} isn't of its shape: ${problems.join('; ')}`, {
    method,
  });
}
