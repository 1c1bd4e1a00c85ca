import { useNotices, useShownNotices } from '../../acts/notices.ts';
import { Banner } from './banner.tsx';
import { Button } from './button.tsx';

interface NoticeBannersProps {
  /** Why the screen's own figures could not be read. The failure of an act comes before it. */
  unread?: string | undefined;
}

/** How the last things done in a screen went. They stand under its head. */
export function NoticeBanners({ unread }: NoticeBannersProps) {
  const notices = useNotices();
  const { notice, failure } = useShownNotices();
  const wrong = failure ?? unread;

  function undo() {
    notices.clear('notice');
    notice?.undo?.();
  }
  return (
    <>
      {notice && (
        <Banner
          tone={notice.tone ?? 'pass'}
          actions={
            <>
              {notice.undo && (
                <Button size="small" onClick={undo}>
                  Undo
                </Button>
              )}
              <Button look="quiet" size="small" onClick={() => notices.clear('notice')}>
                Dismiss
              </Button>
            </>
          }
        >
          {notice.text}
        </Banner>
      )}
      {wrong && <Banner tone="fail">{wrong}</Banner>}
    </>
  );
}
