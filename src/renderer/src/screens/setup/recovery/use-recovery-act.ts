import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';

/** One thing at a time on the whole screen, and what was said of the last is over with the next. */
export function useRecoveryAct(failed: string) {
  const notices = useNotices();
  const { run, isBusy } = useAct(failed, { on: 'recovery' });
  return {
    isBusy,
    tell: (text: string) => notices.tell(text),
    act: (work: () => Promise<unknown>) =>
      run(() => {
        notices.clear('notice');
        return work();
      }),
  };
}
