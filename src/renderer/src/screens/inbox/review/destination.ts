import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';

interface Destination {
  label: string;
  target: InboxTarget;
}

/** Where a review's next step is taken. Without a Google sign-in there are no properties to link. */
export function destination(
  review: OpportunityReview,
  googleAccess?: AppSettings['googleAccess'],
): Destination {
  const { siteUid, state, workOrderId, url } = review;
  const site = (lens: InboxSiteLens, focus: string | null): InboxTarget => ({
    view: 'site',
    siteUid,
    lens,
    focus,
  });
  if (workOrderId !== null)
    return { label: 'Open work order', target: site('work_orders', inboxFocus.workOrder(workOrderId)) };
  switch (state) {
    case 'unlinked': {
      if (googleAccess === 'not_connected' || googleAccess === 'expired') {
        const target = {
          view: 'settings',
          tab: 'data_auth',
          siteUid: null,
          focus: inboxFocus.googleSignIn,
        } as const;
        return { label: 'Sign in to Google', target };
      }
      const focus = inboxFocus.setting('gsc_property');
      return { label: 'Link Search Console', target: { view: 'settings', tab: 'profile', siteUid, focus } };
    }
    case 'incomplete':
    case 'stale':
      return { label: 'Check coverage', target: site('timeline', inboxFocus.check('search_console')) };
    case 'frozen':
    case 'blocked':
      return { label: 'Open timeline', target: site('timeline', null) };
    default: {
      const isEarlier = state === 'watch' && url !== null && lostEarlier(review);
      const focus = isEarlier ? inboxFocus.page(url) : inboxFocus.investigationWeek;
      return { label: 'Open investigation', target: site('investigation', focus) };
    }
  }
}

/** Whether a page lost its clicks some weeks ago. The 28 days with which an investigation begins show that; a week doesn't. */
function lostEarlier({ week, longer }: OpportunityReview): boolean {
  // A week that can't be compared shows no loss either.
  return longer !== null && longer.clicksChange < 4 * (week?.clicksChange ?? 0);
}
