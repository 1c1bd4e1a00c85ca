import { summariseEnquiries } from '../enquiries/summarise-enquiries.ts';
import type { Handlers } from '../server/handler.ts';

export const enquiryHandlers = {
  'enquiries.summary': (input, service) => summariseEnquiries(service, input),
} satisfies Partial<Handlers>;
