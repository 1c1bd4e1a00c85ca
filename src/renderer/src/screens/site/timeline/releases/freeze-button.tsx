import { Snowflake } from 'lucide-react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { useToggleFreeze } from './use-release-acts.ts';

export function FreezeButton({ release }: { release: ReleaseCard }) {
  const toggleFreeze = useToggleFreeze();
  const isFrozen = release.frozen;
  return (
    <Button
      size="small"
      icon={Snowflake}
      look={isFrozen ? undefined : 'quiet'}
      onClick={() => toggleFreeze(release)}
    >
      {isFrozen ? 'Unfreeze pages' : 'Freeze pages'}
    </Button>
  );
}
