import { z } from 'zod';
import type { DaemonInput, DaemonMethod, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';

/** Calls a method in the agent's name. */
export type Ask = <Method extends DaemonMethod>(
  method: Method,
  input: DaemonInput<Method>,
) => Promise<DaemonOutput<Method>>;

/** A tool that hands its arguments to a method and answers what that does. */
export interface MethodTool {
  about: string;
  method: DaemonMethod;
}

/** A tool that makes its answer of what one or several methods know. */
export interface MadeTool<Shape extends z.ZodRawShape = z.ZodRawShape> {
  about: string;
  takes: z.ZodObject<Shape>;
  answer: (input: z.infer<z.ZodObject<Shape>>, ask: Ask) => Promise<unknown>;
}

export type AgentTool = MethodTool | MadeTool;

/** Keeps the type of what the answer is made from. */
export function madeTool<Shape extends z.ZodRawShape>(tool: MadeTool<Shape>): MadeTool {
  return tool as unknown as MadeTool;
}

/** Sites are named as agents know them, and are known by their ids once an answer is made. */
export const siteUid = z.string().min(1);
export const siteUids = z.array(siteUid).min(1).max(12);
export const days = z.int().min(7).max(90);
