const PREFIX = 'work-order-question:';

export interface Question {
  workOrderId: string;
  eventId: string;
}

/** The key of the Inbox entry for what an agent asks. The window answers the question that it names. */
export function questionKey({ workOrderId, eventId }: Question): string {
  return `${PREFIX}${workOrderId}:${eventId}`;
}

/** Null for a key that names no question. */
export function parseQuestionKey(key: string): Question | null {
  if (!key.startsWith(PREFIX)) return null;
  const [, workOrderId, eventId] = /^(.+):([^:]+)$/s.exec(key.slice(PREFIX.length)) ?? [];
  return workOrderId && eventId ? { workOrderId, eventId } : null;
}
