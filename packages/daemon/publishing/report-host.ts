import { readFile } from 'node:fs/promises';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { getPublishTargetDetails } from '#engine/storage/workspace/publish-target-details.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { PRIVATE_REPORT_HEADERS } from '#shared/reports/private-report.ts';
import type { PublishPlace, PublishPlaceOf } from '#shared/reports/publish-targets.ts';
import type { ServiceContext } from '../service-context.ts';
import {
  deleteEarlierDeployments,
  deployPages,
  type PagesFile,
} from '../sources/cloudflare-pages/pages-site.ts';
import { deleteObject, putObject, type S3Bucket } from '../sources/s3/s3-objects.ts';
import { deleteFile, putFile } from '../sources/sftp/sftp-folder.ts';
import { type SftpServer, sftpLogin } from '../sources/sftp/sftp-login.ts';
import { askRestoredLinks } from './ask-restored-links.ts';
import { placeKey } from './place-key.ts';
import { type PublicationRecord, standingReports } from './publication-records.ts';
import { readTargetSecret, requireTargetSecret } from './target-secrets.ts';

type PagesPlace = PublishPlaceOf<'cloudflare_pages'>;
type BucketPlace = PublishPlaceOf<'cloudflare_r2' | 's3_compatible'>;
type Publication = Pick<PublicationRecord, 'targetId' | 'place' | 'secretPath' | 'url'>;

/** What a storage tells browsers with a report, as far as it can. */
const OBJECT_HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  'cache-control': 'private, no-store, max-age=0',
};

/** So that a site without reports isn't empty, and one of its pages doesn't show in place of another. */
const NOTHING_HERE: PagesFile = {
  path: '/404.html',
  content: Buffer.from(
    '<!doctype html><html lang="en"><meta charset="utf-8"><meta name="robots" content="noindex"><title>Not found</title><p>There is nothing at this address.</p></html>\n',
  ),
};

/** Where a report will be read, as far as that is known before it is there. */
export function addressOf(place: PublishPlace, secretPath: string): string {
  if (place.kind === 'cloudflare_pages') {
    const { customDomain, projectName } = place.settings;
    return `https://${customDomain ?? `${projectName}.pages.dev`}/${secretPath}/`;
  }
  return `${place.settings.publicBaseUrl.replace(/\/+$/, '')}/${fileName(secretPath)}`;
}

/** Finds out, without asking anybody, whether this computer has what it takes to reach a place. */
export async function assertReachable(
  service: ServiceContext,
  targetId: string,
  place: PublishPlace,
): Promise<void> {
  if (place.kind === 'sftp') await sftpLogin(await serverOf(service, targetId, place));
  else await requireTargetSecret(service, targetId, place);
}

/** Puts a page at its address, and answers that address. */
export async function putPage(
  service: ServiceContext,
  { targetId, place, secretPath, url }: Publication,
  html: Buffer,
): Promise<string> {
  const { http } = service;
  if (place.kind === 'cloudflare_pages') {
    const project = await projectOf(service, targetId, place);
    const pages = [...(await otherPages(service, place, secretPath)), pageAt(secretPath, html)];
    const deployment = await deployPages(http, project, pages, PRIVATE_REPORT_HEADERS);
    if (place.settings.customDomain) return url;
    // Where the project's name was taken, its site has another. The deployment's address ends in it.
    const host = new URL(deployment.url).host.replace(/^[^.]+\./, '');
    return `https://${host}/${secretPath}/`;
  }
  if (place.kind === 'sftp') {
    const server = await serverOf(service, targetId, place);
    await putFile(server, place.settings.remoteDir, fileName(secretPath), html);
  } else {
    const bucket = await bucketOf(service, targetId, place);
    await putObject(http, bucket, fileName(secretPath), html, OBJECT_HEADERS);
  }
  return url;
}

/** Takes a page away from its place, and everything else that still shows it there. It may be gone already. */
export async function removePage(
  service: ServiceContext,
  { targetId, place, secretPath }: Publication,
): Promise<void> {
  const { http } = service;
  if (place.kind === 'cloudflare_pages') {
    const project = await projectOf(service, targetId, place);
    const pages = await otherPages(service, place, secretPath);
    try {
      const { id } = await deployPages(http, project, pages, PRIVATE_REPORT_HEADERS);
      await deleteEarlierDeployments(http, project, id);
    } catch (error) {
      if (!(error instanceof AppError) || error.details.reason !== 'no_such_project') throw error;
    }
  } else if (place.kind === 'sftp') {
    const server = await serverOf(service, targetId, place);
    await deleteFile(server, place.settings.remoteDir, fileName(secretPath));
  } else {
    await deleteObject(http, await bucketOf(service, targetId, place), fileName(secretPath));
  }
}

function fileName(secretPath: string): string {
  return `${secretPath}.html`;
}

function pageAt(secretPath: string, content: Uint8Array): PagesFile {
  return { path: `/${secretPath}/index.html`, content };
}

/** The whole site of a project but for one page. Other targets may lead to the same project. */
async function otherPages(
  service: ServiceContext,
  place: PagesPlace,
  secretPath: string,
): Promise<PagesFile[]> {
  const { workspace, layout } = service.stores;
  await askRestoredLinks(service);
  const staying = standingReports(workspace).filter(
    ({ publication }) =>
      publication.state === 'live' &&
      !publication.isLeaving &&
      publication.secretPath !== secretPath &&
      placeKey(publication.place) === placeKey(place),
  );
  const pages = [NOTHING_HERE];
  for (const { report, publication } of staying) {
    const content = await readFile(evidenceBlobPath(layout, publication.sha256)).catch(() => {
      throw new AppError(
        'conflict',
        `“${report.title}” is public in the same Pages project, and its page is missing from the data folder, so it could not be kept there.`,
        { reason: 'page_missing', reportId: report.id },
      );
    });
    pages.push(pageAt(publication.secretPath, content));
  }
  return pages;
}

async function projectOf(service: ServiceContext, targetId: string, place: PagesPlace) {
  return { ...place.settings, ...(await requireTargetSecret(service, targetId, place)) };
}

async function bucketOf(service: ServiceContext, targetId: string, place: BucketPlace): Promise<S3Bucket> {
  const keys = await requireTargetSecret(service, targetId, place);
  if (place.kind === 's3_compatible') return { ...place.settings, ...keys };
  const { accountId, bucket } = place.settings;
  return { endpointUrl: `https://${accountId}.r2.cloudflarestorage.com`, region: 'auto', bucket, ...keys };
}

async function serverOf(
  service: ServiceContext,
  targetId: string,
  place: PublishPlaceOf<'sftp'>,
): Promise<SftpServer> {
  const { host, username } = place.settings;
  const { hasSecret } = getPublishTargetDetails(service.stores.workspace, targetId);
  const secret = await readTargetSecret(service, targetId, place).catch((error) => {
    // Many servers need none, and then it doesn't matter that there is no keyring.
    if (hasSecret) throw error;
    return null;
  });
  return { host, username, privateKeyPath: secret?.privateKeyPath ?? null, sshDir: service.sshDir };
}
