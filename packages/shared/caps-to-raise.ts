import type { PaidPreviewCaps } from './daemon-registry/paid-preview.ts';

/** What the owner can raise, and where: a site's own cap stands with the site. To stand after "raise". */
export function capsToRaise(exceeds: PaidPreviewCaps['exceeds']): string {
  const caps = [
    exceeds.some((cap) => cap !== 'site_monthly') && 'the cap in Settings › Paid data and spend limits',
    exceeds.includes('site_monthly') && "the site's cap in Settings › Profile and data sources",
  ];
  return caps.filter(Boolean).join(' and ');
}
