interface ListQuery {
  data?: unknown;
  error?: unknown;
  loading: boolean;
}

/** What stands in place of a list without rows: "nothing here" only once that is known. */
export function emptyListText<Empty>(
  query: ListQuery,
  unread: string,
  loading: string,
  empty: Empty,
): Empty | string {
  const unanswered = query.data === undefined || query.data === null;
  if (unanswered && query.error) return unread;
  return unanswered && query.loading ? loading : empty;
}
