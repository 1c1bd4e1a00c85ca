import { useEffect, useState } from 'react';
import { DEFAULT_VIEW, type PortfolioView } from './model/portfolio-view.ts';

/** How the portfolio was left, for as long as the window lives. */
let lastView = DEFAULT_VIEW;
let lastWeekly = false;

/** What is shown of the portfolio. It comes back as it was left. */
export function usePortfolioView(startsInTable: boolean) {
  const [view, setView] = useState(lastView);
  const [isWeekly, setIsWeekly] = useState(lastWeekly && !startsInTable);
  useEffect(() => {
    lastView = view;
    lastWeekly = isWeekly;
  }, [view, isWeekly]);
  const changeView = (part: Partial<PortfolioView>) => setView((before) => ({ ...before, ...part }));
  return { view, changeView, isWeekly, setIsWeekly };
}
