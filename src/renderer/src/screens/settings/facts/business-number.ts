import type { BridgeResult } from '#bridge/bridge-types.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

type Validation = BridgeResult<'au.validateAbn'>;
type LookUp = BridgeResult<'au.lookupAbn'>;

/** What is known of a number that was checked. */
export interface CheckedNumber {
  tone: StatusTone;
  label: string;
  /** What the register says of it, and what there is to note. */
  detail: string;
}

/** A number whose digits were checked on this computer. */
export function validated({ valid, formatted, error }: Validation): CheckedNumber {
  return { ...badge(valid, formatted), detail: error ? detailOf({ note: error }) : '' };
}

/** A number that was looked up. One that nobody may trade under any more isn't called valid for its digits. */
export function lookedUp(found: LookUp): CheckedNumber {
  const { checksumValid, formatted, abrQueried, abnStatus } = found;
  const detail = detailOf(found);
  if (!checksumValid || !abrQueried || abnStatus === 'Active')
    return { ...badge(checksumValid, formatted), detail };
  const label = abnStatus ? `${abnStatus}: ${formatted}` : `Not in the register: ${formatted}`;
  return { tone: 'fail', label, detail };
}

/** What to tell of a look-up, and whether the register has confirmed the number. */
export function lookUpOutcome({ entityName, abnStatus, checksumValid, formatted, note }: LookUp): {
  text: string;
  isVerified: boolean;
} {
  if (entityName && abnStatus === 'Active') {
    const text = `ABR verified "${entityName}" (${formatted}) and saved it to your verified facts.`;
    return { text, isVerified: true };
  }
  if (note) return { text: note, isVerified: false };
  return checksumValid
    ? { text: `ABN ${formatted} checksum verified.`, isVerified: true }
    : { text: `${formatted} is not a valid ABN.`, isVerified: false };
}

function badge(isValid: boolean, formatted: string | null): Omit<CheckedNumber, 'detail'> {
  return isValid ? { tone: 'pass', label: `Valid ${formatted}` } : { tone: 'fail', label: 'Invalid ABN' };
}

/** The separators belong to what they stand before, also when that comes first. */
function detailOf({ entityName, gstRegistered, note }: Partial<LookUp>): string {
  const gst =
    typeof gstRegistered === 'boolean' && ` · GST: ${gstRegistered ? 'Registered' : 'Not registered'}`;
  return [entityName && `Entity: ${entityName}`, gst, note && ` · ${note}`].filter(Boolean).join('');
}
