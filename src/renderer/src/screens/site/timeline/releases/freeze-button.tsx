/*
 * A button that switches a release's page freeze on or off, reading its present state from the
 * card. The change and its messages are left to the shared hook.
 */
import { Snowflake } from 'lucide-react';
import type { ReleaseCard } from '#bridge/records/release-card.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { useToggleFreeze } from '../../../../components/site/use-toggle-freeze.ts';

/**
 * The messages for the hook: one for failure, and one for each direction that names the release.
 */
const FREEZE_WORDS = {
  failed: 'Could not update freeze state.',
  lifted: (label: string) => `Lifted route freeze on "${label}".`,
  frozen: (label: string) => `Activated route freeze on "${label}".`,
};

export function FreezeButton({ release }: { release: ReleaseCard }) {
  const toggleFreeze = useToggleFreeze(FREEZE_WORDS);
  // Taken from the props and not copied into state, so the label changes only when the card does.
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
