import type { WorkOrderKind, WorkOrderStatus } from '#engine/storage/workspace/work-orders.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';

/** An order of the seeded workspace, and how far it has come. */
export interface ToldOrder {
  site: string;
  status: WorkOrderStatus;
  kind: WorkOrderKind;
  title: string;
  pages: string[];
  priority: number;
  daysAgo: number;
  brief?: string;
  checks?: string[];
  scope?: string[];
  /** The clicks of its first page, in the two weeks before and after they fell. */
  lostClicks?: [before: number, after: number];
  work?: ToldWork;
  question?: string;
  /** The label of the release that it went live with. */
  release?: string;
  /** What the owner found on the live pages. */
  live?: 'passed' | 'failed';
}

/** What an agent handed in. */
export interface ToldWork {
  /** Nobody has looked at it yet. */
  isWaiting?: boolean;
  summary?: string;
  files?: string[];
  build?: 'ci' | 'local';
  claims?: ClaimAudit['findings'];
  needs?: string[];
}

const SAME = 'It matches the verified fact.';

function verified(
  category: string,
  extracted: string,
  matchedFactKey: string,
): ClaimAudit['findings'][number] {
  return { category, extracted, status: 'verified', matchedFactKey, detail: SAME };
}

const PHONE = verified('phone', '07 5550 0167', 'phone_primary');
const UNBACKED =
  'No verified fact backs “30-day clean-up guarantee”. If it is true, save these words under the fact key “warranty”.';

/** One site has them in every lane. */
const RIDGEGUM: Omit<ToldOrder, 'site'>[] = [
  {
    ...{ status: 'needs_input', kind: 'local_service', priority: 52, daysAgo: 5 },
    title: 'A page for after-hours call-outs',
    pages: ['/services/after-hours'],
    checks: [
      'The page names the suburbs it serves.',
      'The after-hours price matches the verified fact.',
      'The phone number is a link.',
      'The page is linked from the home page.',
    ],
    scope: ['src/pages/services/**', 'src/content/'],
    question: 'Which suburbs does the after-hours price apply to?',
  },
  {
    ...{ status: 'needs_input', kind: 'page_refresh', priority: 51, daysAgo: 6 },
    title: 'Put prices on the stump grinding page',
    pages: ['/stump-grinding', '/stump-removal'],
    checks: ['Every price matches a verified fact.', 'The price table reads well on a phone.'],
    scope: ['src/pages/services/**'],
    work: {
      build: 'ci',
      summary:
        'Added a price table to stump grinding and stump removal, with the prices from the quote form.',
      files: ['src/pages/services/stump-grinding.njk', 'src/pages/services/stump-removal.njk'],
      claims: [
        {
          ...{ category: 'price', extracted: 'from $180', status: 'mismatch' },
          ...{ matchedFactKey: 'price_stump_grinding', detail: 'The verified fact says “from $220”.' },
        },
        {
          ...{ category: 'warranty', extracted: '30-day clean-up guarantee', status: 'unverified' },
          ...{ matchedFactKey: null, detail: UNBACKED },
        },
        PHONE,
      ],
      needs: [
        'The price “from $180” contradicts your verified fact “price_stump_grinding”. The verified fact says “from $220”.',
        UNBACKED,
        'If the work is right, save this under the fact key “price_stump_grinding”: “from $180”.',
      ],
    },
  },
  {
    ...{ status: 'held_freeze', kind: 'page_refresh', priority: 49, daysAgo: 9 },
    title: 'Add storm damage to the tree removal page',
    pages: ['/tree-removal'],
    checks: ['The page says how soon you arrive after a storm.', 'Insurance work is mentioned once.'],
  },
  {
    ...{ status: 'pr_open', kind: 'technical_repair', priority: 47, daysAgo: 7 },
    title: 'Mend 14 links to a page that no longer exists',
    pages: ['/', '/stump-grinding', '/contact'],
    checks: ['No page links to /book-online.', 'The footer shows the phone number.'],
    work: {
      build: 'local',
      summary: 'Pointed the footer link at the contact page.',
      files: ['src/_includes/footer.njk', 'src/contact.njk'],
      claims: [PHONE],
    },
  },
  {
    ...{ status: 'claimed', kind: 'consolidation_redirect', priority: 45, daysAgo: 1 },
    title: 'Merge the two hedge trimming pages',
    pages: ['/hedge-trimming', '/hedge-cutting'],
  },
  {
    ...{ status: 'ready', kind: 'local_suburb', priority: 43, daysAgo: 2 },
    title: 'A page for tree work in Southport',
    pages: ['/areas/southport'],
    brief: 'Show the storm job.\n\nTarget locality: Southport',
  },
  {
    ...{ status: 'submitted', kind: 'page_refresh', priority: 41, daysAgo: 1 },
    title: 'Shorter titles for four service pages',
    pages: ['/tree-lopping', '/stump-grinding', '/mulching', '/land-clearing'],
    work: { isWaiting: true, files: ['src/_data/titles.json'] },
  },
  {
    ...{ status: 'verified_live', kind: 'page_refresh', priority: 38, daysAgo: 34 },
    title: 'Tree removal prices',
    pages: ['/tree-removal'],
    work: { build: 'local', claims: [PHONE, verified('price', 'A$20 million', 'public_liability')] },
    ...{ release: 'Tree removal prices', live: 'passed' },
  },
  {
    ...{ status: 'cancelled', kind: 'page_refresh', priority: 20, daysAgo: 26 },
    title: 'A quote form on every service page',
    pages: ['/stump-grinding', '/tree-removal', '/contact'],
  },
];

export const ORDERS: ToldOrder[] = [
  {
    ...{
      site: 'tidewell-plumbing',
      status: 'verified_live',
      kind: 'page_refresh',
      priority: 82,
      daysAgo: 44,
    },
    title: 'Rewrite the emergency page',
    pages: ['/emergency'],
    lostClicks: [742, 601],
    work: { build: 'local' },
    ...{ release: 'Emergency page rewrite', live: 'passed' },
  },
  {
    ...{ site: 'tidewell-plumbing', status: 'merged', kind: 'page_refresh', priority: 74, daysAgo: 24 },
    title: 'Name prices for hot water',
    pages: ['/hot-water'],
    lostClicks: [412, 377],
    work: { build: 'local' },
    release: 'Hot water prices',
  },
  {
    ...{ site: 'tidewell-plumbing', status: 'merged', kind: 'technical_repair', priority: 72, daysAgo: 60 },
    title: 'One call button on every page',
    pages: ['/', '/contact'],
    work: { build: 'local' },
    ...{ release: 'New header and call button', live: 'failed' },
  },
  {
    ...{ site: 'tidewell-plumbing', status: 'held_freeze', kind: 'page_refresh', priority: 71, daysAgo: 12 },
    title: 'Answer what a hot water system costs',
    pages: ['/hot-water'],
  },
  {
    ...{ site: 'tidewell-plumbing', status: 'ready', kind: 'local_service', priority: 48, daysAgo: 6 },
    title: 'Link gas fitting from the home page',
    pages: ['/services/gas-fitting'],
  },
  {
    ...{ site: 'rosterwren', status: 'verifying', kind: 'technical_repair', priority: 66, daysAgo: 5 },
    title: 'Mend the template downloads',
    pages: ['/templates/cafe'],
    work: { isWaiting: true },
  },
  {
    ...{ site: 'rosterwren', status: 'claimed', kind: 'app_landing', priority: 58, daysAgo: 4 },
    title: 'A page for on-call rosters',
    pages: ['/templates/on-call'],
  },
  {
    ...{
      site: 'ironmallee-conveyancing',
      status: 'submitted',
      kind: 'page_refresh',
      priority: 55,
      daysAgo: 7,
    },
    title: 'Show settlement fees for next year',
    pages: ['/fees'],
    work: { isWaiting: true },
  },
  {
    ...{ site: 'wattlebank-physiotherapy', status: 'pr_open', kind: 'consolidation_redirect' },
    ...{ priority: 63, daysAgo: 6 },
    title: 'Fold the old booking page into Contact',
    pages: ['/contact'],
    work: { build: 'local' },
  },
  ...RIDGEGUM.map((order) => ({ site: 'ridgegum-tree-care', ...order })),
  {
    ...{ site: 'corrinya-solar', status: 'abandoned', kind: 'technical_repair', priority: 31, daysAgo: 19 },
    title: 'Compress the gallery pictures',
    pages: ['/solar'],
  },
  {
    ...{ site: 'pennyfern-digital', status: 'cancelled', kind: 'new_content', priority: 22, daysAgo: 40 },
    title: 'A guide to asking for reviews',
    pages: ['/notes/how-long'],
  },
];
