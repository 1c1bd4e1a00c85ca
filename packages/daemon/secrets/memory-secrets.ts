import type { SecretStore } from './secret-store.ts';

/** Secrets that go with the process, for tests. */
export function memorySecrets(): SecretStore {
  const secrets = new Map<string, string>();
  return {
    read: async (name) => secrets.get(name) ?? null,
    save: async (name, secret) => {
      secrets.set(name, secret);
    },
    remove: async (name) => secrets.delete(name),
  };
}
