import type { ReleaseCard } from '#bridge/records/release-card.ts';
import type { ContentHashPin } from '#bridge/records/site-timeline.ts';
import { formatCalendarDate } from '../format/dates.ts';
import { BASELINE, type ChartScales, PLOT_TOP } from './chart-scales.ts';
import styles from './marks.module.css';

type MarkedRelease = Pick<
  ReleaseCard,
  'id' | 'release_date' | 'label' | 'freeze_active' | 'frozen' | 'post_crawl_read_date' | 'metrics'
>;

/** Further away a tag would seem to belong to another day. */
const MOST_PUSHED = 80;

interface ReleaseTag {
  release: MarkedRelease;
  text: string;
  x: number;
  left: number;
  width: number;
  /** As much of the release's name as there is room for before the next tag */
  name: string;
}

interface ReleaseTagsProps {
  /** All that can be compared: a release's number is its place among them. */
  releases: readonly MarkedRelease[];
  scales: ChartScales;
  /** The one that is compared, drawn in full */
  selectedId: number | null;
  /** Where something else stands on the line of the tags */
  nameEnd: number;
  onSelect(id: number): void;
}

export function ReleaseTags({ releases, scales, selectedId, nameEnd, onSelect }: ReleaseTagsProps) {
  return releaseTags(releases, scales, nameEnd).map(({ release, text, x, left, width, name }) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: the comparison's own list of releases serves the keyboard.
    <g
      key={release.id}
      className={styles.release}
      data-tone={releaseTone(release)}
      data-selected={release.id === selectedId}
      onClick={() => onSelect(release.id)}
    >
      <title>{`${formatCalendarDate(release.release_date)}: ${release.label}`}</title>
      <path className={styles.moment} d={`M${x} ${PLOT_TOP}V${BASELINE}`} />
      <rect x={left} y={1} width={width} height={18} rx={2} />
      <text className={styles.tagText} x={left + width / 2} y={14} textAnchor="middle">
        {text}
      </text>
      {name && (
        <text className={styles.releaseName} x={left + width + 6} y={14}>
          {name}
        </text>
      )}
      <circle cx={x} cy={PLOT_TOP} r={release.id === selectedId ? 3.5 : 2.5} />
    </g>
  ));
}

export function releaseTags(
  releases: readonly MarkedRelease[],
  scales: ChartScales,
  nameEnd = scales.right,
): ReleaseTag[] {
  const tags = releases
    .map((release, index) => ({ release, number: index + 1 }))
    .filter(({ release }) => scales.inDomain(release.release_date))
    .map(({ release, number }) => {
      const text = tagText(release.metrics?.clicksDeltaPct ?? null, number);
      const width = Math.max(32, text.length * 7.5 + 14);
      const x = scales.xForDate(release.release_date);
      const left = Math.max(scales.left, Math.min(x - width / 2, scales.right - width));
      return { release, text, x, left, width };
    });
  pushApart(tags, scales.left);
  return tags.map((tag) => {
    const end = tag.left + tag.width;
    const next = Math.min(nameEnd, ...tags.map(({ left }) => left).filter((left) => left > tag.left));
    const isCovered = tags.some((other) => other !== tag && other.left <= end && other.left >= tag.left);
    return { ...tag, name: isCovered ? '' : cutToRoom(tag.release.label, next - end - 16) };
  });
}

/** Tags that would cover each other move left a little, the older ones further. Their lines stay on their days. */
function pushApart(tags: { left: number; width: number }[], leftmost: number): void {
  let next = Number.POSITIVE_INFINITY;
  for (const tag of tags.toSorted((a, b) => b.left - a.left)) {
    const free = Math.max(leftmost, next - tag.width - 3);
    if (free < tag.left) tag.left = Math.max(free, tag.left - MOST_PUSHED);
    next = tag.left;
  }
}

/** A strip along the top of the plot for as long as a release keeps its pages frozen. */
export function FreezeStrips({ releases, scales, domain }: FreezeStripsProps) {
  return freezeStrips(releases, domain).map(({ release, from, until }) => {
    const x = scales.xForDate(from);
    return (
      <path
        key={release.id}
        className={styles.freeze}
        d={`M${x} 25H${Math.max(scales.xForDate(until), x + 2)}`}
      >
        <title>{freezeTitle(release)}</title>
      </path>
    );
  });
}

interface FreezeStripsProps {
  releases: readonly MarkedRelease[];
  scales: ChartScales;
  domain: { start: string; end: string };
}

/** The freezes that touch the chart's days, cut to them. */
export function freezeStrips(
  releases: readonly MarkedRelease[],
  { start, end }: FreezeStripsProps['domain'],
) {
  return releases
    .filter(({ freeze_active }) => freeze_active)
    .map((release) => {
      const { release_date, post_crawl_read_date: last } = release;
      return {
        release,
        from: release_date > start ? release_date : start,
        until: last !== null && last < end ? last : end,
      };
    })
    .filter(({ from, until }) => from <= until);
}

export function ContentPins({ pins, scales }: { pins: readonly ContentHashPin[]; scales: ChartScales }) {
  return pins
    .filter(({ date }) => scales.inDomain(date))
    .map(({ date, pageUrl, rawHtmlSha256 }) => {
      const x = scales.xForDate(date);
      return (
        <path
          key={`${date} ${pageUrl} ${rawHtmlSha256}`}
          className={styles.pin}
          d={`M${x} 182L${x + 4} ${BASELINE}H${x - 4}Z`}
        >
          <title>{`Content hash change on ${formatCalendarDate(date)}: ${pageUrl}`}</title>
        </path>
      );
    });
}

function tagText(delta: number | null, number: number): string {
  return delta === null ? `R${number}` : `${delta >= 0 ? '+' : ''}${delta.toFixed(1)}%`;
}

function releaseTone({ frozen, metrics }: MarkedRelease): 'warn' | 'pass' | 'fail' | undefined {
  if (frozen) return 'warn';
  const delta = metrics?.clicksDeltaPct ?? 0;
  return delta > 0 ? 'pass' : delta < 0 ? 'fail' : undefined;
}

function freezeTitle({ release_date, post_crawl_read_date: last }: MarkedRelease): string {
  return `Route freeze from ${formatCalendarDate(release_date)}${last ? ` to ${formatCalendarDate(last)}` : ''}`;
}

/** Nothing at all is better than two letters. */
function cutToRoom(text: string, room: number): string {
  const fits = Math.floor(room / 6.3);
  if (text.length <= fits) return text;
  return fits < 8 ? '' : `${text.slice(0, fits - 1).trimEnd()}…`;
}
