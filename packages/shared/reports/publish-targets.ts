/*
 * Holds the schemas for the places a report can be published to and for the secrets each place
 * needs. Both are keyed by the same kinds: the place is a union told apart by its kind field, and
 * the secrets are a record that fails to compile if a kind is left out. The small builders at the
 * end make every field; as function declarations they are hoisted, so the constants above them can
 * call them while the module loads.
 */
import { z } from 'zod';
import type { publishTargetKindSchema } from '../daemon-registry/primitives.ts';
import { keyAlone } from '../key-alone.ts';

export type PublishTargetKind = z.infer<typeof publishTargetKindSchema>;

const accountId = text(/^[a-z\d-]+$/i, 'Give the Cloudflare account ID alone: letters and digits.');
const bucket = text(/^[a-z\d][\w.-]*$/i, 'Give the name of the bucket alone.');
const publicBaseUrl = webAddress('Give the public address in full, such as https://reports.example.com.');
/**
 * One schema serves both halves of the pair, so whichever half is absent gives the same message.
 */
const s3Key = secretKey('An access key ID and its secret access key belong together. Give both.');
const s3Secret = z.strictObject({ accessKeyId: s3Key, secretAccessKey: s3Key });

/** Where reports go, and where they are read then. What lets the owner in is never part of it. */
export const publishPlaceSchema = z.discriminatedUnion('kind', [
  place('cloudflare_pages', {
    accountId,
    projectName: text(/^[a-z\d][a-z\d-]*$/i, 'Give the name of the Pages project alone.'),
    customDomain: text(
      /^[a-z\d-]+(\.[a-z\d-]+)+$/i,
      'Give the domain alone, such as reports.example.com.',
    ).optional(),
  }),
  place('cloudflare_r2', { accountId, bucket, publicBaseUrl }),
  place('s3_compatible', {
    endpointUrl: webAddress('Give the endpoint in full. It begins with https://.'),
    region: text(/^[\w-]+$/, 'Give the region as the storage names it, such as ap-southeast-2.'),
    bucket,
    publicBaseUrl,
  }),
  place('sftp', {
    host: text(
      /^([\w.-]+|\[[\da-f:.]+\])(:\d{1,5})?$/i,
      'Give the name of the server alone, such as files.example.com, or files.example.com:2222.',
    ),
    username: text(/^[^\s\0]+$/, 'Give the user name for the server.'),
    remoteDir: text(/^[^\0\r\n]+$/, 'Give the folder on the server.'),
    publicBaseUrl,
  }),
]);
export type PublishPlace = z.infer<typeof publishPlaceSchema>;
export type PublishPlaceOf<Kind extends PublishTargetKind> = Extract<PublishPlace, { kind: Kind }>;

/** What the system's keyring holds for a target of each kind. */
export const PUBLISH_SECRET_SCHEMAS = {
  cloudflare_pages: z.strictObject({ apiToken: secretKey('Give the API token.') }),
  cloudflare_r2: s3Secret,
  s3_compatible: s3Secret,
  sftp: z.strictObject({ privateKeyPath: text(/^[^\0\r\n]+$/, 'Give the path of the key file.') }),
} satisfies Record<PublishTargetKind, z.ZodType>;
export type PublishSecretOf<Kind extends PublishTargetKind> = z.infer<(typeof PUBLISH_SECRET_SCHEMAS)[Kind]>;

/** A place holds what its kind needs and nothing else, so that no secret is stored among its settings. */
function place<Kind extends PublishTargetKind, Settings extends z.ZodRawShape>(
  kind: Kind,
  settings: Settings,
) {
  // The two levels differ: an unknown key inside settings is refused, while one beside kind and
  // settings is silently dropped from the result.
  return z.object({ kind: z.literal(kind), settings: z.strictObject(settings) });
}

/**
 * The pattern sees what keyAlone returns, not what was typed, so the order of these steps matters.
 * The message passed in answers only a value that is no string at all.
 */
function secretKey(ifMissing: string) {
  return z
    .string(ifMissing)
    .overwrite(keyAlone)
    .regex(/^\S+$/, 'A key has no spaces or line breaks in it. Copy the key alone.');
}

/**
 * Trims before matching, so spaces around a pasted value do no harm and the parsed result is the
 * trimmed text.
 */
function text(pattern: RegExp, problem: string) {
  return z.string(problem).trim().regex(pattern, problem);
}

function webAddress(problem: string) {
  return z
    .string(problem)
    .trim()
    .refine((typed) => {
      const url = URL.parse(typed);
      // An address that can't be parsed gives null, fails the protocol test and stops there, which
      // is why the later url! holds. Query and fragment are looked for in the typed text because a
      // bare "?" at the end leaves url.search empty.
      return /^https?:$/.test(url?.protocol ?? '') && !url!.username && !url!.password && !/[?#]/.test(typed);
    }, problem);
}
