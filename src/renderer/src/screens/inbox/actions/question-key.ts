const PREFIX = 'work-order-question:';

export interface Question {
  workOrderId: string;
  eventId: string;
}

/** The question that an entry's key names. Null for a key that names none. */
export function parseQuestionKey(key: string): Question | null {
  if (!key.startsWith(PREFIX)) return null;
  const [, workOrderId, eventId] = /^(.+):([^:]+)$/s.exec(key.slice(PREFIX.length)) ?? [];
  return workOrderId && eventId ? { workOrderId, eventId } : null;
}
