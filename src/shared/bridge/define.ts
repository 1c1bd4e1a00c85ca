import type { z } from 'zod';
import { IPC_INPUT_LIMITS, type IpcInputLimits } from '#shared/ipc-input.ts';

export interface CallDefinition<Input extends z.ZodType = z.ZodType, Output extends z.ZodType = z.ZodType> {
  readonly description: string;
  readonly input: Input;
  readonly output: Output;
  /** For the guard that looks at the input before its schema does. */
  readonly inputLimits: IpcInputLimits;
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
  inputLimits = IPC_INPUT_LIMITS,
): CallDefinition<Input, Output> {
  return { description, input, output, inputLimits };
}

/** Something the main process tells the window unasked. */
export function event<Payload extends z.ZodType>(
  description: string,
  payload: Payload,
): EventDefinition<Payload> {
  return { description, payload };
}
