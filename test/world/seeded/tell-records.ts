/*
 * Fills the workspace with what an owner would have recorded: facts, proof of jobs, decisions,
 * notes and enquiries. The first four are tables whose entries are each scheduled as one owner
 * call on their own day. Enquiries are computed instead and written directly to the workspace, in
 * four runs that go over the same list and stop at the moment the clock has reached. Site ids are
 * looked up inside the scheduled callbacks, so the sites needn't exist yet when the story is being
 * laid out.
 */
import { updateLeadVerdict, upsertLeadReceiptByExternalId } from '#engine/storage/workspace/lead-receipts.ts';
import { getSiteBySlug } from '#engine/storage/workspace/sites.ts';
import { joinWrites } from '#engine/storage/write-tx.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { business } from './businesses.ts';
import { Random } from './random.ts';
import type { Story } from './story.ts';

/**
 * The site and the date of expiry are filled in on telling. Days are counted from the end of the
 * story: a negative number has already run out by then, and leaving it out means no expiry.
 */
type Fact = Omit<DaemonInput<'facts.upsert'>, 'siteUid' | 'expiresAt'> & { expiresInDays?: number };

/** Phone numbers are from the ranges kept free for made-up people. */
const FACTS: Record<string, Fact[]> = {
  'tidewell-plumbing': [
    { factKey: 'phone_primary', value: '03 5550 0142', sourceKind: 'owner_confirmed' },
    {
      factKey: 'licence_plumbing',
      value: { number: '48213', holder: 'Tidewell Plumbing' },
      sourceKind: 'licence_register',
      sourceRef: 'https://www.vba.vic.gov.au/',
      expiresInDays: 25,
    },
    { factKey: 'abn', value: '51 824 753 556', sourceKind: 'owner_confirmed' },
    { factKey: 'warranty', value: '7 years on workmanship', sourceKind: 'owner_confirmed' },
    {
      factKey: 'call_out_fee',
      value: 'A$89, waived with the repair',
      sourceKind: 'owner_confirmed',
      expiresInDays: 170,
    },
  ],
  'ridgegum-tree-care': [
    { factKey: 'phone_primary', value: '07 5550 0167', sourceKind: 'owner_confirmed' },
    {
      factKey: 'public_liability',
      value: 'A$20 million',
      sourceKind: 'owner_confirmed',
      sourceRef: 'Certificate of currency',
      expiresInDays: -4,
    },
  ],
  'corrinya-solar': [
    {
      factKey: 'licence_electrical',
      value: { number: 'PGE 271604' },
      sourceKind: 'licence_register',
      expiresInDays: 221,
    },
  ],
  'wattlebank-physiotherapy': [
    { factKey: 'phone_primary', value: '07 7010 0119', sourceKind: 'owner_confirmed' },
    {
      factKey: 'opening_hours',
      value: { weekdays: '7 am to 6 pm', saturday: '8 am to noon' },
      sourceKind: 'owner_confirmed',
    },
  ],
};

/**
 * The days count back to when the proof was added, not to the job itself. Whether a review is
 * given also decides the source that is recorded.
 */
const PROOF: Record<string, [suburb: string, daysAgo: number, summary: string, review?: string][]> = {
  'tidewell-plumbing': [
    ['Belmont', 19, 'Replaced a leaking 250-litre hot water system on the same day.'],
    [
      'Newtown',
      33,
      'Cleared tree roots from a sewer and relined four metres of it.',
      'On time, tidy and half the other quote.',
    ],
    ['Geelong', 54, 'Found and mended a gas leak behind a cooktop.'],
    ['Highton', 88, 'Fitted a bathroom with three new outlets.', 'They explained every step.'],
  ],
  'ridgegum-tree-care': [
    ['Southport', 12, 'Took down a storm-damaged gum over a carport.'],
    ['Benowa', 47, 'Ground out five palm stumps before a new fence.'],
  ],
};

const DECISIONS: [site: string, daysAgo: number, category: string, title: string, rationale: string][] = [
  [
    'tidewell-plumbing',
    140,
    'content',
    'No suburb page without a job there',
    'Pages for places where nobody has worked were removed from Google once. Each needs a job as proof.',
  ],
  [
    'tidewell-plumbing',
    61,
    'pricing',
    'Prices are named with GST',
    'The owner was rung about the difference.',
  ],
  [
    'wattlebank-physiotherapy',
    96,
    'wording',
    'Never promise a result',
    'Advertising a health service must not promise that a treatment works.',
  ],
  ['rosterwren', 75, 'product', 'Templates stay free', 'They bring two thirds of all sign-ups.'],
];

/**
 * A null site makes a note that belongs to no single site, such as a Google update.
 */
const NOTES: [site: string | null, daysAgo: number, text: string, clientVisible: boolean][] = [
  [null, 64, 'Google core update began', false],
  [null, 51, 'Google core update ended', false],
  ['tidewell-plumbing', 71, 'Second van on the road', true],
  ['tidewell-plumbing', 25, 'Open on Saturdays from now on', true],
  ['saltpan-lane-catering', 38, 'Named among the best caterers of the Inner West by a magazine', true],
  ['upper-tarrabool-vet', 14, 'Dr Hale on leave until January', false],
];

/** In days. */
const LATELY = 210;

/** Enquiries in four weeks, and how many of a hundred become work. */
const ENQUIRIES: Record<string, [count: number, won: number, value: number]> = {
  rosterwren: [63, 8, 290],
  'tidewell-plumbing': [41, 42, 640],
  'marlow-street-dental': [28, 40, 310],
  'wattlebank-physiotherapy': [19, 33, 190],
  'ridgegum-tree-care': [16, 50, 1150],
  'dustrunner-mechanics': [14, 36, 420],
  'upper-tarrabool-vet': [12, 75, 260],
  'corrinya-solar': [9, 22, 8900],
  'ironmallee-conveyancing': [7, 57, 1240],
  'saltpan-lane-catering': [5, 20, 2600],
  'pennyfern-digital': [2, 50, 5400],
};

/** What the owner has written down of the businesses, and who has enquired there. */
export function tellRecords(story: Story): void {
  // Call this only from within a scheduled callback, when the site has been added.
  const uid = (slug: string) => story.site(slug).site_uid;
  for (const [slug, facts] of Object.entries(FACTS)) {
    for (const { expiresInDays, ...fact } of facts) {
      // story.day counts backwards, so the sign is turned: 25 becomes a date 25 days ahead, and -4
      // one that passed four days ago.
      const expiresAt = expiresInDays === undefined ? null : story.day(-expiresInDays);
      story.on(90, '11:00', () => story.owner('facts.upsert', { siteUid: uid(slug), ...fact, expiresAt }));
    }
  }
  for (const [slug, jobs] of Object.entries(PROOF)) {
    for (const [locality, daysAgo, summary, reviewExcerpt = null] of jobs) {
      // The job was done two days before it was written down: the one in Belmont is dated 21 days
      // ago and added 19 days ago.
      const jobDate = story.day(daysAgo + 2);
      const source = reviewExcerpt ? 'gbp_review' : 'servicem8_csv';
      const proof = { locality, jobDate, summary, reviewExcerpt, source } as const;
      story.on(daysAgo, '17:10', () => story.owner('proof.add', { siteUid: uid(slug), ...proof }));
    }
  }
  for (const [slug, daysAgo, category, title, rationale] of DECISIONS) {
    const decision = { category, title, rationale };
    story.on(daysAgo, '10:40', () => story.owner('facts.saveDecision', { siteUid: uid(slug), ...decision }));
  }
  for (const [slug, daysAgo, text, clientVisible] of NOTES) {
    const siteUid = () => (slug === null ? null : uid(slug));
    const note = { date: story.day(daysAgo), text, clientVisible };
    story.on(daysAgo, '12:00', () => story.owner('annotations.save', { siteUid: siteUid(), ...note }));
  }
  // Now and then, so that the reports of earlier months knew them.
  for (const daysAgo of [68, 37, 7]) story.on(daysAgo, '20:00', () => tellEnquiries(story));
  // The same 75 minutes are taken off in tellEnquiries, so this last run reaches the newest
  // enquiry. Change both together.
  story.minutesAgo(75, () => tellEnquiries(story));
}

/** Those that have arrived by then. */
function tellEnquiries(story: Story): void {
  const { workspace } = story;
  // Fixed to the end of the story and not to the running clock, so every run works out the same
  // times for the same enquiries. Only the check against Date.now() below differs between runs.
  const now = story.end.getTime() - 75 * MINUTE_MS;
  joinWrites(workspace.db, () => {
    for (const [slug, [count, won, value]] of Object.entries(ENQUIRIES)) {
      const { addedDaysAgo, suburbs } = business(slug);
      const siteUid = getSiteBySlug(workspace, slug)?.site_uid;
      // A site that has not been added by the time of this run is passed over.
      if (!siteUid) continue;
      // The longer history of one site draws from a generator of its own. Its recent enquiries
      // therefore stay the same however many earlier ones come before them; for the other sites
      // the first generator goes unused.
      const [earlier, lately] = [new Random(`${slug} first enquiries`), new Random(`${slug} enquiries`)];
      // The capture of enquiries was set up some weeks after each site. One has a month to set beside that of a year before.
      const days = Math.min(addedDaysAgo - 20, LATELY);
      const allDays = slug === 'tidewell-plumbing' ? addedDaysAgo - 10 : days;
      // Counts down from the oldest enquiry to the newest, which is number 1. A count of 16 in
      // four weeks over 210 days gives 120 enquiries. A site added 20 days ago or less gets none,
      // unless it has the longer history.
      for (let left = Math.round((count * allDays) / 28); left > 0; left -= 1) {
        const chance = left > Math.round((count * days) / 28) ? earlier : lately;
        // Enquiries are 28 / count days apart and move later by at most 20 / count. With 16 that
        // is 1.75 days and up to 1.25, so they never change order, and even the newest stays
        // before now.
        const daysAgo = (left * 28) / count - chance.between(0, 20 / count);
        const receivedAt = now - daysAgo * DAY_MS;
        // Stopping here is enough because the times only rise from one round to the next.
        if (receivedAt > Date.now()) break;
        const isDecided = daysAgo > 3 && chance.next() < 0.9;
        // Spam is drawn only from what was not won. With 42 of a hundred won, about 7 are spam and
        // 51 lost. The result counts only once the enquiry is decided.
        const verdict = chance.next() * 100 < won ? 'won' : chance.next() < 0.12 ? 'spam' : 'lost';
        // The external id is built from the slug and the countdown number, so a later run updates
        // the lead it finds instead of adding a second. A won job is worth 0.4 to 1.8 times the
        // usual value, in whole dollars stored as cents: 640 gives A$256 to A$1152.
        const lead = upsertLeadReceiptByExternalId(workspace, {
          siteUid,
          externalId: `${slug}-${left}`,
          receivedAt: isoUtcNow(new Date(receivedAt)),
          channel: chance.pick(['form', 'form', 'phone_call', 'phone_call', 'gbp_message']),
          sourcePage: chance.pick(['/', '/contact', null]),
          utmSource: chance.pick(['google', 'google', null]),
          localityHint: chance.pick([...suburbs, null]),
          leadReference: `${slug.slice(0, 2).toUpperCase()}-${1000 + left}`,
          clientVerdict: isDecided ? verdict : 'pending',
          verdictUpdatedAt: isDecided ? isoUtcNow(new Date(Math.min(now, receivedAt + 4 * DAY_MS))) : null,
          jobValueCents:
            isDecided && verdict === 'won' ? Math.round(value * chance.between(0.4, 1.8)) * 100 : null,
          forwardOutcome: chance.next() < 0.97 ? 'delivered' : 'failed',
        });
        // About half of the undecided enquiries older than a day have at least been looked at.
        // This needs the id of the saved lead, so it follows the upsert.
        if (!isDecided && daysAgo > 1 && chance.next() < 0.5)
          updateLeadVerdict(workspace, lead.id, 'qualified');
      }
    }
  });
}
