import { type GoogleClientKey, parseGoogleClientFile } from '#shared/google-client-file.ts';

type ClientFile = ({ ok: true } & GoogleClientKey) | { ok: false; message: string };

const MOST_BYTES = 65_536;

/** Reads the file that the owner chose. It may be any. */
export async function readGoogleClientFile(file: File): Promise<ClientFile> {
  if (file.size > MOST_BYTES) {
    return {
      ok: false,
      message: 'This file is too large. Choose the Desktop app JSON from Google Cloud (up to 64 KB).',
    };
  }
  const client = await file.text().then(parseGoogleClientFile, () => null);
  if (client) return { ok: true, ...client };
  return {
    ok: false,
    message:
      'Choose the Desktop app JSON that contains your Google client ID and secret, or enter both manually.',
  };
}
