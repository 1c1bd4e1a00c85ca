import {
  type LeadReceiptRow,
  listLeadReceipts,
  updateLeadVerdict,
} from '#engine/storage/workspace/lead-receipts.ts';
import type { LeadReceipt } from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { enquirySource, saveSource } from '../enquiries/enquiry-source.ts';
import { syncEnquiries } from '../enquiries/sync-enquiries.ts';
import type { Handlers } from '../server/handler.ts';
import { roomInAnswer } from '../server/record-size.ts';

export const leadHandlers = {
  'leads.list': async ({ siteUid, limit }, { stores: { workspace }, storeWork }) => {
    const summary = await storeWork.read('summariseVerdicts', siteUid);
    const receipts = listLeadReceipts(workspace, siteUid, limit);
    return {
      receipts: receipts.map(withoutExternalId).filter(roomInAnswer()),
      summary,
      workerAddress: enquirySource(workspace, siteUid)?.address ?? null,
    };
  },
  'leads.sync': (input, service) => syncEnquiries(service, input),
  'leads.saveConfig': async (input, service) => {
    await saveSource(service, input);
    return { ok: true };
  },
  'leads.updateVerdict': ({ id, verdict, jobValueCents }, { stores: { workspace } }) => {
    const receipt = updateLeadVerdict(workspace, id, verdict, jobValueCents);
    if (!receipt) throw new AppError('not_found', 'There is no such enquiry.', { id });
    return { receipt: withoutExternalId(receipt) };
  },
} satisfies Partial<Handlers>;

function withoutExternalId({ external_id: _ofTheWorker, ...receipt }: LeadReceiptRow): LeadReceipt {
  return receipt;
}
