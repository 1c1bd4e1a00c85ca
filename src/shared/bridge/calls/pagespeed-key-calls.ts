import { z } from 'zod';
import { pagespeedKeyInputSchemas } from '#shared/daemon-registry/pagespeed-key.ts';
import { noInput } from '../building-blocks.ts';
import { call } from '../define.ts';

export const pagespeedKeyCalls = {
  'pagespeed.saveApiKey': call(
    'Saves the key to PageSpeed Insights, over one saved before.',
    pagespeedKeyInputSchemas['pagespeed.saveApiKey'],
    z.object({ saved: z.boolean() }),
  ),
  'pagespeed.removeApiKey': call(
    'Removes the key to PageSpeed Insights.',
    noInput,
    /** False when there was none. */
    z.object({ removed: z.boolean() }),
  ),
};
