import { z } from 'zod';
import { AppError } from '#shared/errors/app-error.ts';
import { parseJson } from '#shared/parse-json.ts';
import { answerText, type HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';

const ADDRESS = 'https://abr.business.gov.au/json/AbnDetails.aspx';
const REGISTER = 'The Australian Business Register';
const TIMEOUT_MS = 15_000;

/** What the register says of a number. */
export interface RegisterEntry {
  entityName: string;
  /** "Active" or "Cancelled" */
  status: string;
  gstRegistered: boolean;
  state: string | null;
  postcode: string | null;
}

const answerSchema = z.object({
  AbnStatus: z.string(),
  EntityName: z.string(),
  Gst: z.string().nullable(),
  AddressState: z.string().nullable(),
  AddressPostcode: z.string().nullable(),
  Message: z.string(),
});

/**
 * Looks a number of 11 digits up. Null when the register has no such number. The owner's key is part of the address,
 * so no redirect is followed and no failure names more than the register.
 */
export async function askRegister(
  http: HttpClient,
  guid: string,
  abn: string,
): Promise<RegisterEntry | null> {
  const url = `${ADDRESS}?${new URLSearchParams({ abn, callback: 'callback', guid })}`;
  const answer = await http.request({ url, timeoutMs: TIMEOUT_MS, maxRedirects: 0, tries: 2 });
  const read = answerSchema.safeParse(answer.status === 200 ? unwrapped(answerText(answer)) : null);
  if (!read.success) {
    throw new HttpFailure('network_error', REGISTER, 'is busy or under maintenance and gave no answer.');
  }
  const { AbnStatus, EntityName, Gst, AddressState, AddressPostcode, Message } = read.data;
  if (/\bGUID\b|registered party|registration/i.test(Message)) throw keyRefused();
  if (AbnStatus === '') return null;
  return {
    entityName: EntityName,
    status: AbnStatus,
    gstRegistered: Boolean(Gst),
    state: AddressState || null,
    postcode: AddressPostcode || null,
  };
}

/** The answer is a script that calls a function with the record. It is read and never run. */
function unwrapped(script: string): unknown {
  return parseJson(script.slice(script.indexOf('(') + 1, script.lastIndexOf(')')));
}

function keyRefused(): AppError {
  return new AppError(
    'unauthorized',
    `${REGISTER} did not accept the saved GUID.`,
    { reason: 'abr_guid_refused' },
    'Save the GUID that the register sent you again in Settings › Sign-ins and keys.',
  );
}
