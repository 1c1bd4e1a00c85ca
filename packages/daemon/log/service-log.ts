/** What the service writes down about its own running, for the owner's support and the recovery screen. */
export interface ServiceLog {
  info(message: string): void;
  warn(message: string): void;
  error(message: string, error?: unknown): void;
}
