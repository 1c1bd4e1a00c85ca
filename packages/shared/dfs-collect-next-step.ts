import { CLI_NAME } from './brand.ts';

/** What to do when the collection of paid DataForSEO results was cut short. */
export const DFS_COLLECT_NEXT_STEP =
  'Press Collect Results (US$0) in the Inbox to collect the waiting DataForSEO results again; it is free ' +
  `(\`${CLI_NAME} dfs --action collect_pending\` on the command line).`;
