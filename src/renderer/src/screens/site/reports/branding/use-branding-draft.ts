import { useState } from 'react';
import {
  type BrandingRecord,
  type Identity,
  normalise,
  PLAIN,
  type Source,
  validAccent,
} from './identity.ts';

/** A branding as it is being edited, beside what was saved when that began. */
export function useBrandingDraft(latest: BrandingRecord, agency: BrandingRecord, editsDefault: boolean) {
  const [opening] = useState(latest);
  const openingSource = sourceOf(opening);
  const firstSource = editsDefault && !opening.branding.agencyName ? 'custom' : openingSource;
  const [source, setSource] = useState(firstSource);
  const [baseline] = useState(() => normalise(opening.branding));
  const [values, setValues] = useState<Identity>(baseline);
  const [logoError, setLogoError] = useState<string | null>(null);

  const hasNewFields = JSON.stringify(normalise(values)) !== JSON.stringify(baseline);
  const isChanged = source !== openingSource || (source === 'custom' && hasNewFields);
  const isRepair = Boolean(opening.needsRepair) && source === 'none';
  const isComplete =
    source === 'custom'
      ? values.agencyName.trim() !== '' && validAccent(values.accentColor) !== null && !logoError
      : source === 'none' || !agency.needsRepair;
  // One that is turned off is kept for the day on which it is turned on again.
  const wasCustom = openingSource === 'custom' && !opening.needsRepair;
  const unbranded = wasCustom ? { ...opening.branding, enabled: false } : PLAIN;
  return {
    openingSource,
    revision: opening.revision,
    source,
    setSource,
    values,
    change: (part: Partial<Identity>) => setValues((before) => ({ ...before, ...part })),
    logoError,
    setLogoError,
    isUnsaved: hasNewFields || (source !== openingSource && source !== firstSource),
    canBeSaved: (isChanged || isRepair) && isComplete,
    /** As reports would show it. */
    shown: source === 'inherit' ? agency.branding : source === 'none' ? PLAIN : values,
    /** As it would be saved. Null has the site follow the agency. */
    branding: source === 'inherit' ? null : source === 'custom' ? normalise(values) : unbranded,
  };
}

function sourceOf({ mode, branding }: BrandingRecord): Source {
  if (mode !== 'agency') return mode;
  return branding.enabled ? 'custom' : 'none';
}
