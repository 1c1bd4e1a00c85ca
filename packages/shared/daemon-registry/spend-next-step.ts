/** What helps when a spend cap stops an agent's paid work. */
export const SPEND = 'raise the spend cap in Settings, or run it from the app';
