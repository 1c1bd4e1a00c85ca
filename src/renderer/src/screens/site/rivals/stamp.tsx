import { formatTimestamp } from '../../../components/format/dates.ts';

interface StampProps {
  at: string;
  timeZone: string;
}

/** When something was observed, on the site's clock. */
export function Stamp({ at, timeZone }: StampProps) {
  return <time dateTime={at}>{formatTimestamp(at, { timeZone })}</time>;
}
