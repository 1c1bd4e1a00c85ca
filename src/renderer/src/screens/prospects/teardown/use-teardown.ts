import { useEffect, useRef, useState } from 'react';
import type { ProspectAuditResult } from '#bridge/calls/prospect-calls.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { buildPayload } from './build-payload.ts';
import { NEW_TEARDOWN, type TeardownValues } from './teardown-values.ts';

export type Teardown = ReturnType<typeof useTeardown>;

/** The form of a teardown and its price, which stands only for the form as it was priced. */
export function useTeardown(dfsConfigured: boolean | undefined) {
  const [values, setValues] = useState(NEW_TEARDOWN);
  const [price, setPrice] = useState<ProspectAuditResult | null>(null);
  const [isConfirming, setConfirming] = useState(false);
  const notices = useNotices();
  const pricing = useAct('Could not price the teardown.');
  const revision = useRef(0);
  const includePaid = dfsConfigured === true && !values.isFreeLookOnly;
  const isLocked = pricing.isBusy || isConfirming;

  function invalidatePrice() {
    revision.current += 1;
    setPrice(null);
  }
  // With a login there is something to pay for, and without one there isn't.
  useEffect(invalidatePrice, [dfsConfigured]);

  function change(part: Partial<TeardownValues>) {
    setValues((before) => ({ ...before, ...part }));
    invalidatePrice();
  }

  async function runDryRun() {
    if (isLocked) return;
    await pricing.run(async () => {
      setPrice(null);
      notices.clear('notice');
      const asked = revision.current;
      try {
        if (![values.website, values.trade, values.suburb].every((text) => text.trim())) {
          throw new Error('Enter the website, trade and suburb to preview the price.');
        }
        const answer = await invoke('prospect.audit', buildPayload(values, includePaid));
        if (revision.current === asked) setPrice(answer);
      } catch (thrown) {
        // What is wrong with a form that has changed since is no news.
        if (revision.current === asked) throw thrown;
      }
    });
  }
  return {
    values,
    change,
    includePaid,
    price,
    invalidatePrice,
    runDryRun,
    isPricing: pricing.isBusy,
    isLocked,
    setConfirming,
  };
}
