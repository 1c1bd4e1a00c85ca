/** Fields that only the owner may send, in methods that agents may call, and what to ask the owner for. */
export const OWNER_FIELDS: ReadonlyMap<string, string> = new Map([
  ['outputPath', 'choose where the file is saved'],
  ['outputDir', 'choose where the report is saved'],
  ['endpointUrl', "set the enquiry source's address in Settings"],
  ['forceOverrideFreeze', 'lift the freeze on these pages'],
  ['freezeActive', 'set or lift the freeze on the release'],
  // The freeze ends on that day, so whoever sets it can end a freeze.
  ['postCrawlReadDate', 'choose the day on which the release is read back'],
  ['withBranch', 'look at the branch'],
  ['scope', "set the Work Order's scope"],
  // An agent's identity comes from its token.
  ['agentId', 'lease the Work Order to another agent'],
]);
