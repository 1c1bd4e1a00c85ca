import { type ReactNode, useLayoutEffect, useState } from 'react';
import { Notices, NoticesContext } from './notices.ts';

interface NoticeBoardProps {
  /** What was said of one thing is over with the next. What is still being done may yet say how it went. */
  about?: string;
  children: ReactNode;
}

/** Gives a screen notices of its own. It shows them by `NoticeBanners`. */
export function NoticeBoard({ about = '', children }: NoticeBoardProps) {
  const [notices] = useState(() => new Notices());
  useLayoutEffect(() => notices.turnTo(about), [notices, about]);
  return <NoticesContext value={notices}>{children}</NoticesContext>;
}
