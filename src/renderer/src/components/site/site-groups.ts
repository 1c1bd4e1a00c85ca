import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';

export type ClientGroup = PortfolioRow['client_group'];

/** What a new site may start as. Sites of other groups come from elsewhere. */
export const ADD_SITE_GROUPS: readonly ClientGroup[] = ['local_client', 'own_app', 'own_agency', 'prospect'];

const CLIENTS: readonly ClientGroup[] = ['local_client', 'own_app', 'own_agency'];

/** Where a client's site may move. Nothing moves into "custom", but what is there may stay. */
export function profileGroupChoices(current: ClientGroup): readonly ClientGroup[] {
  return current === 'custom' ? [...CLIENTS, current] : CLIENTS;
}

/** What a profile sends of its group: nothing without a move. A prospect is promoted, which takes more than this. */
export function siteGroupChange(
  saved: ClientGroup | undefined,
  next: ClientGroup,
): { client_group?: ClientGroup } {
  const isMove = saved && saved !== next && saved !== 'prospect' && profileGroupChoices(saved).includes(next);
  return isMove ? { client_group: next } : {};
}
