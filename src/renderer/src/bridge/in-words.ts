interface Failure {
  message: string;
  /** A step that the person can take. */
  next?: string;
  /** The window says once what to do about a service that is away. */
  offline?: boolean;
}

/** What went wrong, and what to do next. */
export function inWords({ message, next, offline = false }: Failure): string {
  return next && !offline ? `${message} ${next}` : message;
}
