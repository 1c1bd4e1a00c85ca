import { setImmediate } from 'node:timers/promises';
import type { CallToolResult } from '@modelcontextprotocol/server';
import type { AppError } from '#shared/errors/app-error.ts';
import { failure } from './call-tool.ts';

/** What an agent has asked for and has no answer to yet. */
export class OpenCalls {
  readonly #open = new Set<PromiseWithResolvers<CallToolResult>>();

  get areNone(): boolean {
    return this.#open.size === 0;
  }

  /** The call's answer, or the refusal that comes before it. */
  async answerTo(call: Promise<CallToolResult>): Promise<CallToolResult> {
    const answer = Promise.withResolvers<CallToolResult>();
    this.#open.add(answer);
    call.then(answer.resolve, answer.reject);
    try {
      return await answer.promise;
    } finally {
      this.#open.delete(answer);
    }
  }

  /** Once every answer is on its way to the agent. */
  async settled(): Promise<void> {
    await Promise.allSettled([...this.#open].map(({ promise }) => promise));
    await setImmediate();
  }

  /** Clients take no notice of a connection that ends, so whoever waits for an answer is to be refused before it does. */
  async refuse(refusal: AppError): Promise<void> {
    for (const { resolve } of this.#open) resolve(failure(refusal));
    await this.settled();
  }
}
