/** Where secrets are kept: the operating system's keyring and nothing else. */
export interface SecretStore {
  /** The secret saved under a name, or null. Throws "secret_store_locked" or "secret_store_unavailable". */
  read(name: string): Promise<string | null>;
  save(name: string, secret: string): Promise<void>;
  /** Answers whether there was one. */
  remove(name: string): Promise<boolean>;
}
