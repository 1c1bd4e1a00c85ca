import type { z } from 'zod';

export interface CallDefinition<Input extends z.ZodType = z.ZodType, Output extends z.ZodType = z.ZodType> {
  readonly description: string;
  readonly input: Input;
  readonly output: Output;
}

export interface EventDefinition<Payload extends z.ZodType = z.ZodType> {
  readonly description: string;
  readonly payload: Payload;
}

/** Something the window may ask of the main process. The description is for readers. */
export function call<Input extends z.ZodType, Output extends z.ZodType>(
  description: string,
  input: Input,
  output: Output,
): CallDefinition<Input, Output> {
  return { description, input, output };
}

/** Something the main process tells the window unasked. */
export function event<Payload extends z.ZodType>(
  description: string,
  payload: Payload,
): EventDefinition<Payload> {
  return { description, payload };
}
