import type { SecretStore } from '#daemon/secrets/secret-store.ts';

/** Secrets that go with the process, for tests. */
export function memorySecrets(secrets = new Map<string, string>()): SecretStore {
  return {
    read: async (name) => secrets.get(name) ?? null,
    save: async (name, secret) => {
      secrets.set(name, secret);
    },
    remove: async (name) => secrets.delete(name),
  };
}
