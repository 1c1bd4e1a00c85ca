/*
 * Checks a call in stages: its name, the raw input against the call's limits, then the input's
 * schema. Each refusal returns at once, before the handler and without `onError`. From the handler
 * on, failures share one catch, which reports the error and then turns it into the answer.
 */
import type { z } from 'zod';
import type { CallDefinition } from '#bridge/define.ts';
import type { ResultEnvelope } from '#bridge/transport.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { ipcInput } from '#shared/ipc-input.ts';
import { ownEntry } from '#shared/own-entry.ts';
import { plainIssue } from '#shared/plain-issue.ts';
import { toErrorBody } from './error-body.ts';

export type Dispatch = (name: unknown, input: unknown) => Promise<ResultEnvelope<unknown>>;

/**
 * With `never` as its input, handlers of different input types fit in one record; the price is the
 * cast at the call.
 */
type Handler = (input: never) => Promise<unknown>;

/** Takes a call of the window to its handler. Whatever happens, the answer is an envelope. */
export function createDispatcher<Name extends string>(
  calls: Readonly<Record<Name, CallDefinition>>,
  handlers: Readonly<Record<Name, Handler>>,
  onError: (name: string, error: unknown) => void = () => {},
): Dispatch {
  return async (name, input) => {
    const call = typeof name === 'string' ? ownEntry<CallDefinition>(calls, name) : undefined;
    if (!call) return failure(new AppError('unknown_call', `There is no bridge call named "${name}".`));
    const callName = name as Name;
    const guarded = ipcInput(input, call.inputLimits);
    if (!guarded.ok) return failure(new AppError('invalid_input', guarded.message));
    const request = call.input.safeParse(guarded.value, { error: plainIssue });
    if (!request.success) {
      return failure(new AppError('invalid_input', `${callName}: ${describeIssues(request.error)}`));
    }
    try {
      // The handler gets the parsed data, with defaults filled in. Without `await` a rejection
      // would slip past the catch.
      const answer = await handlers[callName](request.data as never);
      const result = call.output.safeParse(answer);
      // The parsed data goes out instead of `answer`, so fields that the schema strips stay here.
      if (result.success) return { ok: true, data: result.data };
      const issues = describeIssues(result.error);
      throw new AppError('internal', `${callName} returned data outside its contract: ${issues}`);
    } catch (error) {
      onError(callName, error);
      return failure(error);
    }
  };
}

/** Every problem with the field it concerns. */
export function describeIssues({ issues }: z.ZodError): string {
  // A path of `['sites', 0, 'url']` reads "sites.0.url"; an empty one, for the input as a whole,
  // reads "input".
  return issues.map(({ path, message }) => `${path.join('.') || 'input'}: ${message}`).join('; ');
}

function failure(error: unknown): ResultEnvelope<never> {
  return { ok: false, error: toErrorBody(error) };
}
