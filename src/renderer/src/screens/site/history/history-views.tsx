import { Choice } from '../../../components/pieces/choice.tsx';
import { HISTORY_VIEWS, useWorkspace } from '../workspace.ts';

const OPTIONS = HISTORY_VIEWS.map((value) => ({ value, label: value }));

export function HistoryViews() {
  const { kept, keep } = useWorkspace();
  return (
    <Choice
      label="Site history sections"
      options={OPTIONS}
      value={kept.historyView}
      onChange={(historyView) => keep({ historyView })}
      data-offline-ok=""
    />
  );
}
