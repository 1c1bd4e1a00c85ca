import type { PublishPlaceOf, PublishSecretOf, PublishTargetKind } from '#shared/reports/publish-targets.ts';

export interface PublishTargetField<Key extends string = string> {
  key: Key;
  label: string;
  placeholder: string;
  required?: true;
  /** It goes to the system's keyring. A path is no secret to who types it. */
  secret?: 'hidden' | 'path';
}

type KeyOf<Kind extends PublishTargetKind> = Extract<
  keyof PublishPlaceOf<Kind>['settings'] | keyof PublishSecretOf<Kind>,
  string
>;

const IN_KEYRING = 'Stored in the OS keyring';
const PUBLIC_ADDRESS = 'https://reports.example.com.au';

const accountId = {
  key: 'accountId',
  label: 'Cloudflare account ID',
  placeholder: '32-character account ID',
  required: true,
} as const;
const bucket = { key: 'bucket', label: 'Bucket', placeholder: 'client-reports', required: true } as const;
const publicAddress = {
  key: 'publicBaseUrl',
  label: 'Public address of the bucket',
  placeholder: PUBLIC_ADDRESS,
  required: true,
} as const;
const s3Keys = [
  { key: 'accessKeyId', label: 'Access key ID', placeholder: IN_KEYRING, secret: 'hidden' },
  { key: 'secretAccessKey', label: 'Secret access key', placeholder: IN_KEYRING, secret: 'hidden' },
] as const;

/** What a target of each kind is asked for, in the order of its form. */
export const FIELDS: { readonly [Kind in PublishTargetKind]: readonly PublishTargetField<KeyOf<Kind>>[] } = {
  cloudflare_pages: [
    accountId,
    { key: 'projectName', label: 'Pages project name', placeholder: 'client-reports', required: true },
    { key: 'customDomain', label: 'Custom domain (optional)', placeholder: 'reports.example.com.au' },
    { key: 'apiToken', label: 'API token', placeholder: IN_KEYRING, secret: 'hidden' },
  ],
  cloudflare_r2: [accountId, bucket, publicAddress, ...s3Keys],
  s3_compatible: [
    {
      key: 'endpointUrl',
      label: 'Endpoint URL',
      placeholder: 'https://s3.ap-southeast-2.example.com',
      required: true,
    },
    { key: 'region', label: 'Region', placeholder: 'ap-southeast-2', required: true },
    bucket,
    publicAddress,
    ...s3Keys,
  ],
  sftp: [
    { key: 'host', label: 'Host', placeholder: 'files.example.com.au', required: true },
    { key: 'username', label: 'User name', placeholder: 'reports', required: true },
    { key: 'remoteDir', label: 'Folder on the server', placeholder: '/var/www/reports', required: true },
    { ...publicAddress, label: 'Public address of that folder' },
    {
      key: 'privateKeyPath',
      label: 'Private key file (optional)',
      placeholder: 'Path to an SSH key on this computer',
      secret: 'path',
    },
  ],
};

/** What was typed, by its field. */
export type TypedFields = Readonly<Record<string, string>>;

/** Parts what was typed into settings and the one text that goes to the keyring. */
export function publishTargetPayload(kind: PublishTargetKind, values: TypedFields) {
  const filled = FIELDS[kind].flatMap(({ key, secret }) => {
    const value = values[key]?.trim();
    return value ? [{ key, value, isSecret: secret !== undefined }] : [];
  });
  const those = (isSecret: boolean) =>
    Object.fromEntries(
      filled.filter((each) => each.isSecret === isSecret).map(({ key, value }) => [key, value]),
    );
  const secret = those(true);
  return {
    config: those(false),
    ...(Object.keys(secret).length > 0 && { secret: JSON.stringify(secret) }),
  };
}
