import { setTimeout as pause } from 'node:timers/promises';
import { blake3 } from '@noble/hashes/blake3.js';
import { z } from 'zod';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { HttpClient } from '../http/http-client.ts';
import { HttpFailure } from '../http/http-failure.ts';
import { askPages } from './ask-pages.ts';

export interface PagesProject {
  accountId: string;
  projectName: string;
  apiToken: string;
}

/** A web page of a site */
export interface PagesFile {
  /** Such as "/index.html" */
  path: string;
  content: Uint8Array;
}

interface KeyedFile extends PagesFile {
  key: string;
}

const deploymentSchema = z.object({
  id: z.string(),
  /** The deployment's own address, which goes on answering once there is a newer one. */
  url: z.string(),
  latest_stage: z.object({ name: z.string(), status: z.string() }).nullish(),
});
type Deployment = z.infer<typeof deploymentSchema>;

const listedSchema = z.object({
  id: z.string(),
  deployment_trigger: z
    .object({ metadata: z.object({ commit_message: z.string().nullish() }).nullish() })
    .nullish(),
});

/** Tells our deployments from whatever else the owner has put there. */
const MARK = `${PRODUCT_NAME} reports`;
const PAGE_OF_LIST = 25;
const LOOK_AGAIN_MS = 1_000;
const LONGEST_DEPLOYMENT_MS = 180_000;

/** The name by which Cloudflare knows a web page's content. */
function pagesFileKey(content: Uint8Array): string {
  const text = `${Buffer.from(content).toString('base64')}html`;
  return Buffer.from(blake3(Buffer.from(text)))
    .toString('hex')
    .slice(0, 32);
}

/**
 * Replaces the whole site of a project: what isn't among the pages is gone from its address. Answers the deployment,
 * once its pages can be read.
 */
export async function deployPages(
  http: HttpClient,
  project: PagesProject,
  pages: readonly PagesFile[],
  headersFile: string,
): Promise<Deployment> {
  const files = pages.map((page) => ({ ...page, key: pagesFileKey(page.content) }));
  await sendMissing(http, project, files);
  const form = new FormData();
  form.set('manifest', JSON.stringify(Object.fromEntries(files.map(({ path, key }) => [path, key]))));
  form.set('commit_message', MARK);
  form.set('_headers', new File([headersFile], '_headers'));
  const token = project.apiToken;
  const path = `${pathOf(project)}/deployments`;
  let deployment = await askPages(http, { path, token, method: 'POST', body: form }, deploymentSchema);
  for (let waited = 0; !isOver(deployment); waited += LOOK_AGAIN_MS) {
    if (waited >= LONGEST_DEPLOYMENT_MS) throw new HttpFailure('timeout', 'Cloudflare');
    await pause(LOOK_AGAIN_MS);
    deployment = await askPages(
      http,
      { path: `${path}/${deployment.id}`, token, tries: 3 },
      deploymentSchema,
    );
  }
  if (deployment.latest_stage!.status === 'success') return deployment;
  throw new HttpFailure(
    'network_error',
    'Cloudflare',
    'could not put the site of the Pages project together.',
  );
}

/** Deletes all deployments that `deployPages` made before this one: each still shows its files at its own address. */
export async function deleteEarlierDeployments(
  http: HttpClient,
  project: PagesProject,
  current: string,
): Promise<void> {
  const token = project.apiToken;
  const path = `${pathOf(project)}/deployments`;
  const own: string[] = [];
  for (let page = 1, isLast = false; !isLast; page += 1) {
    const request = { path: `${path}?page=${page}&per_page=${PAGE_OF_LIST}`, token, tries: 3 };
    const listed = await askPages(http, request, z.array(listedSchema));
    own.push(...listed.filter(isOwn).map(({ id }) => id));
    isLast = listed.length < PAGE_OF_LIST;
  }
  // Whoever doesn't find the newest would miss the others too, and they would stay public.
  if (!own.includes(current)) {
    throw new HttpFailure(
      'network_error',
      'Cloudflare',
      'did not tell which earlier versions it still shows.',
    );
  }
  for (const id of own.filter((each) => each !== current)) {
    await askPages(
      http,
      { path: `${path}/${id}?force=true`, token, method: 'DELETE', tries: 3 },
      z.unknown(),
    );
  }
}

async function sendMissing(http: HttpClient, project: PagesProject, files: KeyedFile[]): Promise<void> {
  const upload = { path: `${pathOf(project)}/upload-token`, token: project.apiToken, tries: 3 };
  const { jwt: token } = await askPages(http, upload, z.object({ jwt: z.string() }));
  const hashes = files.map(({ key }) => key);
  const post = { token, method: 'POST', tries: 3 } as const;
  const missing = await askPages(
    http,
    { ...post, path: '/pages/assets/check-missing', body: { hashes } },
    z.array(z.string()),
  );
  for (const { key, content } of files.filter((file) => missing.includes(file.key))) {
    const value = Buffer.from(content).toString('base64');
    const asset = { key, value, metadata: { contentType: 'text/html' }, base64: true };
    await askPages(http, { ...post, path: '/pages/assets/upload', body: [asset] }, z.unknown());
  }
  const keep = { ...post, path: '/pages/assets/upsert-hashes', body: { hashes } };
  // Without it, the files only have to be sent again some day.
  await askPages(http, keep, z.unknown()).catch(() => {});
}

function pathOf({ accountId, projectName }: PagesProject): string {
  return `/accounts/${accountId}/pages/projects/${projectName}`;
}

function isOver({ latest_stage: stage }: Deployment): boolean {
  return stage?.status === 'failure' || (stage?.name === 'deploy' && stage.status === 'success');
}

function isOwn({ deployment_trigger: trigger }: z.infer<typeof listedSchema>): boolean {
  return trigger?.metadata?.commit_message === MARK;
}
