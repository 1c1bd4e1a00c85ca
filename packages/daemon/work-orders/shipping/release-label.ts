import { cutText } from '#shared/cut-text.ts';
import { LONGEST_LABEL } from '../../releases/log-release.ts';

/** What a release is called by the titles of the Work Orders that it ships: by as many of them as there is room for. */
export function releaseLabelOf(all: readonly string[]): string {
  const titles = [...new Set(all)];
  const labels = titles.map((_, left) => titles.slice(0, titles.length - left).join(', ') + andMore(left));
  const inFull = labels.find((label) => label.length <= LONGEST_LABEL);
  const others = andMore(titles.length - 1);
  return inFull ?? cutText(titles[0] ?? '', LONGEST_LABEL - others.length) + others;
}

function andMore(left: number): string {
  return left === 0 ? '' : ` and ${left} more`;
}
