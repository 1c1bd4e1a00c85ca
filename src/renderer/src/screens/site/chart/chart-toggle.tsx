import { ChartLine } from 'lucide-react';
import { Button } from '../../../components/pieces/button.tsx';
import { useWorkspace } from '../workspace.ts';

/** Opens the site's chart on the lenses that have no room for it by themselves. */
export function ChartToggle() {
  const { panelId, kept, keep } = useWorkspace();
  const { isChartOpen, range } = kept;
  return (
    <Button
      look="quiet"
      size="small"
      icon={ChartLine}
      aria-expanded={isChartOpen}
      aria-controls={`${panelId}-chart`}
      tip="Show or hide the timeline and change its date range"
      onClick={() => keep({ isChartOpen: !isChartOpen })}
    >
      {isChartOpen ? 'Hide chart' : 'Show chart'} · {range === 'all' ? 'All' : range}
    </Button>
  );
}
