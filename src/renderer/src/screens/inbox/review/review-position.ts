/** Where the owner is in the opportunity review. */
export interface ReviewPosition {
  open: boolean;
  /** The page of sites, counted from 0 */
  page: number;
  /** The site that was picked; without one the review chooses. */
  siteUid: string | null;
}

export const START_OF_REVIEW: ReviewPosition = { open: false, page: 0, siteUid: null };
