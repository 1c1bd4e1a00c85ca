/*
 * Brings the saved progress, the site list, the connection and the app settings together into one
 * object that the guide is drawn from and acted on through. Each render works out the step states
 * anew from the checklist and the progress, and each way on hands a partial change to `save`.
 * `move` and `mark` only save and stay in the guide. The ways that leave it await the save before
 * they close the guide or open another place, so the order of their lines matters.
 */
import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { SETUP_STEP_IDS, type SetupStepId } from '#shared/setup/setup-steps.ts';
import { useConnection } from '../../bridge/use-connection.ts';
import { useOpenTarget } from '../../navigation/open-target.ts';
import type { SettingsGroupId } from '../settings/groups.ts';
import { useAppSettings } from '../settings/use-app-settings.ts';
import { type StepState, setupStepState } from './progress/step-state.ts';
import { useChecklist } from './progress/use-checklist.ts';
import { useSavedProgress } from './progress/use-saved-progress.ts';
import { useSiteList } from './progress/use-site-list.ts';

export interface GuideProps {
  progress: SetupProgress;
  onProgress: (next: SetupProgress) => void;
  onClose: () => void;
  onOpenSettings: (group: SettingsGroupId) => void;
  onOpenPortfolioAdd: () => void;
  onOpenInbox: () => void;
  /** `linked`: it has search data to look into. */
  onExploreSite: (siteUid: string, linked: boolean) => void;
}

/** Where something is finished outside the guide. */
export type GuidePlace = SettingsGroupId | 'portfolio';
type Answer = 'done' | 'skipped';

export type Guide = ReturnType<typeof useGuide>;

/** How the guide stands, and every way on from there. What leaves the guide first waits until its place is saved. */
export function useGuide({ progress, onProgress, onClose, ...ways }: GuideProps) {
  const { save, warning } = useSavedProgress(progress, onProgress);
  const siteList = useSiteList();
  const items = useChecklist(siteList.count);
  const { phase } = useConnection();
  const settings = useAppSettings();
  const openTarget = useOpenTarget();

  const step = progress.currentStep;
  const states = Object.fromEntries(
    SETUP_STEP_IDS.map((id) => [id, setupStepState(id, items, progress)]),
  ) as Record<SetupStepId, StepState>;
  const canCheck = phase === 'online' && siteList.count !== null;
  // Settings that are stale or came with an error don't count, even if their data still says
  // 'connected'.
  const isSignedIn = settings.data?.googleAccess === 'connected' && !settings.stale && !settings.error;

  // The answer belongs to the step being left, not to the one moved to: on 'site', move('service',
  // 'done') saves currentStep 'service' with steps { site: 'done' }. Without an answer the change
  // holds no steps at all.
  const move = (to: SetupStepId, answer?: Answer) =>
    save({ currentStep: to, ...(answer && { steps: { [step]: answer } }) });

  /** Leaves the guide for a field of a site's settings. */
  const openSetting =
    openTarget &&
    (async (siteUid: string, field: 'url' | 'gsc_property') => {
      // The site is saved first, then the guide closes, and only then the settings open at the
      // field.
      await save({ firstSiteUid: siteUid });
      onClose();
      openTarget({ view: 'settings', group: 'profile', siteUid, focus: inboxFocus.setting(field) });
    });

  return {
    progress,
    step,
    states,
    items,
    siteList,
    phase,
    canCheck,
    warning,
    move,
    /** Leaves it to the owner to move on. */
    mark: (answer: Answer) => save({ steps: { [step]: answer } }),
    async finish() {
      await save({ status: 'completed', currentStep: 'done', steps: { done: 'done' } });
      onClose();
    },
    async finishLater() {
      await save({});
      onClose();
    },
    async stopShowing() {
      await save({ status: 'dismissed' });
      onClose();
    },
    async goTo(place: GuidePlace) {
      // While the site count is null the portfolio isn't opened: the guide stays open and moves to
      // its own 'site' step, with no answer for the present one.
      if (place === 'portfolio' && siteList.count === null) return move('site');
      await save({});
      if (place === 'portfolio') ways.onOpenPortfolioAdd();
      else ways.onOpenSettings(place);
    },
    rememberSite: (siteUid: string | null) => save({ firstSiteUid: siteUid }),
    async exploreSite(siteUid: string, linked: boolean) {
      // Marks 'site' by name, whatever step is current, and saves 'service' as the place before
      // the site is opened.
      await save({ firstSiteUid: siteUid, currentStep: 'service', steps: { site: 'done' } });
      ways.onExploreSite(siteUid, linked);
    },
    async openInbox() {
      await save({});
      ways.onOpenInbox();
    },
    openSetting,
    /** Null while there is nothing to choose a property from. */
    linkSearchConsole:
      canCheck && isSignedIn && openSetting
        ? (siteUid: string) => openSetting(siteUid, 'gsc_property')
        : null,
  };
}
