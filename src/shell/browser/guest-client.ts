import type { BrowserConnection } from '#engine/browser/connection.ts';

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: unknown;
}

/** What playwright-core's `connectOverCDP` takes in place of an address. */
export interface GuestClient {
  send(message: object): void;
  close(): void;
  onmessage?: (message: object) => void;
  onclose?: (reason?: string) => void;
}

/** Lets a second client speak to the browser over the one connection, without either hearing the other. */
export async function guestClient(connection: BrowserConnection): Promise<GuestClient> {
  const { sessionId: ownSession } = await connection.root.send('Target.attachToBrowserTarget');

  function relayEvents(sessionId: string): void {
    connection.session(sessionId).onEvery((method, params) => {
      if (method === 'Target.attachedToTarget') relayEvents((params as { sessionId: string }).sessionId);
      pass(sessionId, { method, params });
    });
  }

  /** A task for each message: the guest awaits an answer before it is ready for what follows. */
  function pass(sessionId: string, message: object): void {
    setImmediate(() => client.onmessage?.(sessionId === ownSession ? message : { ...message, sessionId }));
  }

  const client: GuestClient = {
    send(message) {
      const { id, method = '', params, sessionId = ownSession } = message as Message;
      connection.request(sessionId, method, params, (answer) => pass(sessionId, { id, ...answer }));
    },
    close() {
      connection.root.tell('Target.detachFromTarget', { sessionId: ownSession });
      client.onclose?.();
    },
  };
  relayEvents(ownSession);
  return client;
}
