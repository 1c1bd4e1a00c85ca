import { useState } from 'react';
import { StepLoading, StepUnreadable } from '../steps/step-notices.tsx';
import type { Guide } from '../use-guide.ts';
import { FirstSiteCheck } from './first-site-check.tsx';

/** Asks for a first site once it is known whether there is one. What was typed outlasts a service that goes away. */
export function FirstSiteStep({ guide }: { guide: Guide }) {
  const { count, problem, reload } = guide.siteList;
  const [address, setAddress] = useState('');
  if (problem) return <StepUnreadable what="your sites" message={problem} onRetry={reload} />;
  if (count === null) return <StepLoading what="your sites" />;
  return <FirstSiteCheck guide={guide} address={address} onAddress={setAddress} />;
}
