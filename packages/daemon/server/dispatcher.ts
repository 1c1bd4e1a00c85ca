import type { z } from 'zod';
import { daemonInputSchemas } from '#shared/daemon-registry/daemon-input-schemas.ts';
import type { DaemonMethod } from '#shared/daemon-registry/daemon-method.ts';
import { DAEMON_METHODS, isDaemonMethod } from '#shared/daemon-registry/daemon-methods.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { plainIssue } from '#shared/plain-issue.ts';
import { type Outcome, recordCall } from '../activity/record-call.ts';
import { actorOf, type Caller } from '../caller.ts';
import { endIfLost } from '../end-if-lost.ts';
import type { ServiceContext } from '../service-context.ts';
import type { Handlers } from './handler.ts';
import { OWNER_FIELDS } from './owner-fields.ts';
import { doOnce } from './receipts.ts';
import { inputRefused, ownerActNeeded, unknownCall } from './refusals.ts';
import { requestHash } from './request-hash.ts';

type Fields = Readonly<Record<string, unknown>>;
type AnyHandler = (input: unknown, service: ServiceContext, caller: Caller) => unknown;

/** Throws when an answer isn't of its method's shape. */
export type AnswerCheck = (method: DaemonMethod, answer: unknown) => void;

/** Takes a request to its method's handler, after everything that must hold first. */
export class Dispatcher {
  readonly #service: ServiceContext;
  readonly #handlers: Handlers;
  readonly #checkAnswer: AnswerCheck | null;
  readonly #running = new Map<string, Promise<unknown>>();

  constructor(service: ServiceContext, handlers: Handlers, checkAnswer: AnswerCheck | null) {
    this.#service = service;
    this.#handlers = handlers;
    this.#checkAnswer = checkAnswer;
  }

  async dispatch(method: string, params: unknown, caller: Caller): Promise<unknown> {
    if (!isDaemonMethod(method)) throw unknownCall(method);
    const lost = await endIfLost(this.#service);
    if (lost) throw lost;
    const began = performance.now();
    const record = (outcome: Outcome) => {
      const milliseconds = performance.now() - began;
      recordCall(this.#service, { method, input: params, caller, milliseconds }, outcome);
    };
    try {
      const answer = await this.#answer(method, params, caller);
      record({ answer });
      return answer;
    } catch (error) {
      record({ error });
      // The caller gets plain words, which say too little to find a fault by.
      if (toPlainAppError(error).code === 'internal') this.#service.log.error(`${method} failed.`, error);
      throw error;
    }
  }

  async #answer(method: DaemonMethod, params: unknown, caller: Caller): Promise<unknown> {
    assertAllowed(method, caller);
    const parsed = (daemonInputSchemas[method] as z.ZodType).safeParse(params, { error: plainIssue });
    if (!parsed.success) throw inputRefused(method, parsed.error);
    assertFieldsAllowed(method, parsed.data, caller);
    const answer = await this.#run(method, parsed.data, caller);
    this.#checkAnswer?.(method, answer);
    return answer;
  }

  #run(method: DaemonMethod, input: unknown, caller: Caller): Promise<unknown> {
    const handler = this.#handlers[method] as AnyHandler;
    const { siteUid, idempotencyKey, lookupAbr, action } = (input ?? {}) as Fields;
    const { readOnly, longRunning } = DAEMON_METHODS[method].flags;
    const site = typeof siteUid === 'string' ? siteUid : null;
    const work = () => this.#service.events.concerning(site, () => handler(input, this.#service, caller));
    const begin = async () => work();
    if (readOnly) return begin();
    if (typeof idempotencyKey === 'string') {
      const write = {
        actor: actorOf(caller),
        method,
        idempotencyKey,
        input: input as object,
        // A fact that is looked up first waits for the register, and a claim for git. Its holder can repeat that anyway.
        waits: longRunning || lookupAbr === true || action === 'claim',
      };
      return doOnce(this.#service, write, work);
    }
    return longRunning ? this.#joinRunning(method, input, caller, begin) : begin();
  }

  /** Someone who gave up waiting and asks again gets the work that is under way, not a second one. */
  #joinRunning(
    method: DaemonMethod,
    input: unknown,
    caller: Caller,
    begin: () => Promise<unknown>,
  ): Promise<unknown> {
    const name = `${actorOf(caller)} ${method} ${requestHash(input)}`;
    return this.#running.getOrInsertComputed(name, () => begin().finally(() => this.#running.delete(name)));
  }
}

function assertAllowed(method: DaemonMethod, caller: Caller): void {
  if (caller.role === 'owner') return;
  const { flags, ask } = DAEMON_METHODS[method];
  if (ask !== null) throw ownerActNeeded(method, ask);
  const grant = flags.readOnly ? 'read' : 'write';
  if (caller.grants.includes(grant)) return;
  throw new AppError(
    'forbidden',
    `This agent token doesn't allow ${grant === 'read' ? 'reading' : 'changes'}.`,
    { reason: 'grant_missing', grant },
    `Ask the owner for a token that may ${grant}.`,
  );
}

function assertFieldsAllowed(method: DaemonMethod, input: unknown, caller: Caller): void {
  if (caller.role === 'owner' || input === null || typeof input !== 'object') return;
  for (const field of Object.keys(input)) {
    const ask = OWNER_FIELDS.get(field);
    if (ask !== undefined) throw ownerActNeeded(method, ask);
  }
}
