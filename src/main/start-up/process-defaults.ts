const LEAST_WORKERS = 16;

/** On Windows, keyring and notifications go through scripts that each hold a worker. The service inherits this. */
export function applyProcessDefaults(platform: NodeJS.Platform, env: NodeJS.ProcessEnv): void {
  if (platform !== 'win32') return;
  const workers = /^\d+$/.test(env.UV_THREADPOOL_SIZE ?? '') ? Number(env.UV_THREADPOOL_SIZE) : 0;
  env.UV_THREADPOOL_SIZE = String(Math.max(workers, LEAST_WORKERS));
}
