import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { Choice } from '../../../components/pieces/choice.tsx';
import { useInvestigationDays } from './use-investigation.ts';

const OPTIONS = ([7, 14, 28, 90] as const).map((value) => ({
  value,
  label: `${value}d`,
  name: `${value} days`,
  ...(value === 7 && { focus: inboxFocus.investigationWeek }),
}));

export function InvestigationRange() {
  const { days, select } = useInvestigationDays();
  return <Choice label="Days in each comparison period" options={OPTIONS} value={days} onChange={select} />;
}
