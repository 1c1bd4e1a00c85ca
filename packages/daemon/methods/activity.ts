import { listActivity } from '../activity/list-activity.ts';
import type { Handlers } from '../server/handler.ts';

export const activityHandlers = {
  'activity.list': (filter, { stores }) => ({ events: listActivity(stores.workspace, filter) }),
} satisfies Partial<Handlers>;
