import { summariseEnquiries } from '../enquiries/summarise-enquiries.ts';
import type { Handlers } from '../server/handler.ts';

export const enquiryHandlers = {
  'enquiries.summary': (input, { stores }) => summariseEnquiries(stores.workspace, input),
} satisfies Partial<Handlers>;
