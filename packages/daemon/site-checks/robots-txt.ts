/** The rules of a robots.txt file, read as the standard for them (RFC 9309) has it. */
export interface RobotsTxt {
  groups: RobotsGroup[];
  sitemaps: string[];
}

interface RobotsGroup {
  /** In lower case; "*" is everybody without a group of their own. */
  agents: string[];
  rules: RobotsRule[];
}

interface RobotsRule {
  allows: boolean;
  /** As it stands in the file. */
  path: string;
  /** The same as paths are compared with it. */
  pattern: string;
}

export interface RobotsVerdict {
  isAllowed: boolean;
  /** The rule that decides, as it stands in the file. Null when none says anything about the path. */
  rule: string | null;
}

/** Search engines read no further. */
export const MOST_ROBOTS_BYTES = 500 * 1024;

export function parseRobotsTxt(text: string): RobotsTxt {
  const robots: RobotsTxt = { groups: [], sitemaps: [] };
  let group: RobotsGroup | null = null;
  for (const line of text.replace(/^\uFEFF/, '').split(/[\r\n]+/)) {
    const [, name = '', value = ''] = /^\s*([\w-]+)\s*:\s*([^#]*)/.exec(line) ?? [];
    const field = name.toLowerCase();
    const content = value.trim();
    if (field === 'user-agent') {
      // Names follow each other where they share the rules after them.
      if (!group || group.rules.length > 0) {
        group = { agents: [], rules: [] };
        robots.groups.push(group);
      }
      group.agents.push(agentIn(content));
    } else if (field === 'allow' || field === 'disallow') {
      group?.rules.push({ allows: field === 'allow', path: content, pattern: sameSpelling(content) });
    } else if (field === 'sitemap' && content !== '') {
      robots.sitemaps.push(content);
    }
  }
  return robots;
}

/** Whether a crawler may fetch a path. The longest rule decides, and of two equally long ones the kinder. */
export function robotsVerdict({ groups }: RobotsTxt, agent: string, path: string): RobotsVerdict {
  const own = groups.filter(({ agents }) => agents.includes(agent.toLowerCase()));
  const applying = own.length > 0 ? own : groups.filter(({ agents }) => agents.includes('*'));
  const wanted = sameSpelling(path);
  const decisive = applying
    .flatMap(({ rules }) => rules)
    .filter(({ pattern }) => pattern !== '' && matches(pattern, wanted))
    .reduce<RobotsRule | null>((best, rule) => (best && !outweighs(rule, best) ? best : rule), null);
  if (!decisive) return { isAllowed: true, rule: null };
  const { allows, path: rulePath } = decisive;
  return { isAllowed: allows, rule: `${allows ? 'Allow' : 'Disallow'}: ${rulePath}` };
}

/** A crawler's name without its version or anything else after it. */
function agentIn(text: string): string {
  return text.startsWith('*') ? '*' : (/^[\w-]*/.exec(text)![0] ?? '').toLowerCase();
}

function outweighs(rule: RobotsRule, other: RobotsRule): boolean {
  const longer = rule.pattern.length - other.pattern.length;
  return longer > 0 || (longer === 0 && rule.allows && !other.allows);
}

/** Piece by piece from the left, so that no pattern, however odd, takes long. */
function matches(pattern: string, path: string): boolean {
  const isWhole = pattern.endsWith('$');
  const [start = '', ...pieces] = (isWhole ? pattern.slice(0, -1) : pattern).split('*');
  const end = isWhole ? pieces.pop() : undefined;
  if (!path.startsWith(start)) return false;
  let at = start.length;
  for (const piece of pieces) {
    const found = path.indexOf(piece, at);
    if (found < 0) return false;
    at = found + piece.length;
  }
  if (!isWhole) return true;
  return end === undefined ? at === path.length : path.endsWith(end) && path.length - end.length >= at;
}

/** The same characters can be written out or as a percent sign and digits. */
function sameSpelling(path: string): string {
  return path
    .toWellFormed()
    .replace(/[^\x00-\x7F]+/g, encodeURIComponent)
    .replace(/%[\da-f]{2}/gi, (code) => {
      const character = String.fromCharCode(Number.parseInt(code.slice(1), 16));
      return /[\w.~-]/.test(character) ? character : code.toUpperCase();
    });
}
