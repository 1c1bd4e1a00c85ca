import { z } from 'zod';
import { GOOGLE_CLIENT_ID_PATTERN, GOOGLE_CLIENT_SECRET_PATTERN } from './google-client.ts';
import { readForm } from './read-form.ts';

/** As Google Cloud gives it out for a client of the type "Desktop app". The files of other types name another member. */
const clientFileForm = z.strictObject({
  installed: z.object({
    client_id: z.string().regex(GOOGLE_CLIENT_ID_PATTERN),
    client_secret: z.string().regex(GOOGLE_CLIENT_SECRET_PATTERN),
  }),
});

export interface GoogleClientKey {
  id: string;
  secret: string;
}

/** The client in Google's JSON file, or null when the text is anything else. */
export function parseGoogleClientFile(text: string): GoogleClientKey | null {
  const file = readForm(clientFileForm, text);
  return file && { id: file.installed.client_id, secret: file.installed.client_secret };
}
