import { useNotices, useShownNotices } from '../../acts/notices.ts';
import { Banner } from './banner.tsx';
import { Button } from './button.tsx';

interface NoticeBannersProps {
  /** Why the screen's own figures could not be read. The failure of an act comes before it. */
  unread?: string | undefined;
  /** Failures stay until the next act, unless they can be sent away. */
  dismissible?: boolean;
}

/** How the last things done in a screen went. They stand under its head. */
export function NoticeBanners({ unread, dismissible = false }: NoticeBannersProps) {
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
              <Dismiss onClick={() => notices.clear('notice')} />
            </>
          }
        >
          {notice.text}
        </Banner>
      )}
      {wrong && (
        <Banner
          tone="fail"
          actions={failure && dismissible && <Dismiss onClick={() => notices.clear('failure')} />}
        >
          {wrong}
        </Banner>
      )}
    </>
  );
}

function Dismiss({ onClick }: { onClick: () => void }) {
  return (
    <Button look="quiet" size="small" onClick={onClick}>
      Dismiss
    </Button>
  );
}
