import { PRODUCT_NAME } from '#shared/brand.ts';

/**
 * Loads what bundles our sources. Windows' Smart App Control, which a new computer may have turned on, refuses its
 * library for want of a signature, and its own advice is to install everything anew.
 */
export async function loadBundler<Bundler>(loading: Promise<Bundler>): Promise<Bundler> {
  try {
    return await loading;
  } catch (error) {
    const refusal = process.platform === 'win32' && refusalIn(error);
    if (!refusal) throw error;
    console.error(`Windows can't load a library that builds ${PRODUCT_NAME}: ${refusal}
If Smart App Control is on (Windows Security › App & browser control), it refuses this library for want of a signature: ${PRODUCT_NAME} can only be built while it is off. Otherwise delete the folder node_modules and run the command again.`);
    process.exit(1);
  }
}

/** What Windows itself said, behind all else that was tried. It alone writes the library's path like this. */
function refusalIn(error: unknown): string | null {
  if (!(error instanceof Error)) return null;
  return error.message.includes('\\\\?\\') ? error.message.trim() : refusalIn(error.cause);
}
