/*
 * Passes the enquiry summary to storeWork as a named read.
 */
import type { Handlers } from '../server/handler.ts';

export const enquiryHandlers = {
  'enquiries.summary': (input, { storeWork }) => storeWork.read('summariseEnquiries', input),
} satisfies Partial<Handlers>;
