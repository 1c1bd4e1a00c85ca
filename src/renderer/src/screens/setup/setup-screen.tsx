import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import { Button } from '../../components/pieces/button.tsx';
import { NotBuilt } from '../not-built.tsx';
import type { SettingsGroupId } from '../settings/groups.ts';

interface SetupScreenProps {
  progress: SetupProgress;
  onProgress: (next: SetupProgress) => void;
  onClose: () => void;
  onOpenSettings: (group: SettingsGroupId) => void;
  onOpenPortfolioAdd: () => void;
  onOpenInbox: () => void;
  /** `linked`: it has search data to look into. */
  onExploreSite: (siteUid: string, linked: boolean) => void;
}

export function SetupScreen({ onClose }: SetupScreenProps) {
  return (
    <NotBuilt
      title="Setup guide"
      what="Help with the first site, the sign-ins and the backups"
      action={
        <Button size="small" onClick={onClose}>
          Back
        </Button>
      }
    />
  );
}
