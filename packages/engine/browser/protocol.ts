import type { CDPSession } from 'playwright-core';

// The types of the browser's debugging protocol, taken from the test library that carries them. Nothing of
// the library is loaded.
declare const typed: CDPSession;

export type Command = Parameters<CDPSession['send']>[0];
export type CommandInput<C extends Command> = Parameters<typeof typed.send<C>>[1];
export type CommandResult<C extends Command> = Awaited<ReturnType<typeof typed.send<C>>>;

/** The events that somebody listens to. */
export type BrowserEvent =
  | 'Browser.downloadProgress'
  | 'Browser.downloadWillBegin'
  | 'Fetch.requestPaused'
  | 'Page.frameNavigated'
  | 'Page.javascriptDialogOpening'
  | 'Page.loadEventFired'
  | 'Runtime.bindingCalled'
  | 'Runtime.executionContextCreated'
  | 'Runtime.executionContextDestroyed'
  | 'Runtime.executionContextsCleared'
  | 'Target.attachedToTarget'
  | 'Target.targetCrashed'
  | 'Target.targetDestroyed';
export type EventPayload<E extends BrowserEvent> = Parameters<Parameters<typeof typed.addListener<E>>[1]>[0];
