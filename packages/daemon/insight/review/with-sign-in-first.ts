/*
 * Changes the next step of an unlinked site's review to begin with the Google sign-in, unless
 * access is already connected.
 */
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { authStatus } from '../../auth/auth-status.ts';
import type { ServiceContext } from '../../service-context.ts';

/** Without a Google sign-in there are no properties to link. */
export async function withSignInFirst(
  service: ServiceContext,
  review: OpportunityReview,
): Promise<OpportunityReview> {
  // Other states return before the sign-in status is asked for.
  if (review.state !== 'unlinked') return review;
  const { googleAccess } = await authStatus(service);
  if (googleAccess === 'connected') return review;
  return { ...review, next: "Sign in to Google first, then link the property in the site's settings." };
}
