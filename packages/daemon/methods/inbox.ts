import { dismissEntry, restoreEntry, snoozeEntry } from '../inbox/decide.ts';
import { listInbox } from '../inbox/list-inbox.ts';
import type { Handlers } from '../server/handler.ts';

export const inboxHandlers = {
  'inbox.list': (input, service) => listInbox(service, input),
  'inbox.dismiss': ({ key }, service) => dismissEntry(service, key),
  'inbox.snooze': ({ key, until }, service) => snoozeEntry(service, key, until),
  'inbox.restore': ({ key }, service) => restoreEntry(service, key),
} satisfies Partial<Handlers>;
