import { type ReactNode, useState } from 'react';
import { Notices, NoticesContext } from './notices.ts';

/** Gives a screen notices of its own. It shows them by `NoticeBanners`. */
export function NoticeBoard({ children }: { children: ReactNode }) {
  const [notices] = useState(() => new Notices());
  return <NoticesContext value={notices}>{children}</NoticesContext>;
}
