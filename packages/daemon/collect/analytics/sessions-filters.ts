import type { AnalyticsFilter } from '../../sources/google/analytics-report.ts';

export const FROM_ORGANIC_SEARCH = fromChannel('Organic Search');

/** Google's own channel. It began in 2026 and leaves out some assistants. */
export const FROM_AI_CHANNEL = fromChannel('AI Assistant');

const AI_SITES = [
  'chatgpt.com',
  'openai.com',
  'claude.ai',
  'copilot.com',
  'copilot.microsoft.com',
  'deepseek.com',
  'gemini.google.com',
  'bard.google.com',
  'grok.com',
  'meta.ai',
  'mistral.ai',
  'perplexity.ai',
  'phind.com',
  'poe.com',
  'you.com',
];
/** Links out of some assistants are tagged with their bare name. */
const AI_NAMES = ['chatgpt', 'claude', 'copilot', 'gemini', 'perplexity'];

export const FROM_AI_SOURCE: AnalyticsFilter = {
  filter: {
    fieldName: 'sessionSource',
    stringFilter: {
      matchType: 'FULL_REGEXP',
      value: `(.+\\.)?(${AI_SITES.join('|').replaceAll('.', '\\.')})|${AI_NAMES.join('|')}`,
    },
  },
};

/** Either tells of an assistant. A session that fits both counts once. */
export const FROM_AI_ASSISTANTS: AnalyticsFilter = {
  orGroup: { expressions: [FROM_AI_CHANNEL, FROM_AI_SOURCE] },
};

export function oneOf(fieldName: string, values: string[]): AnalyticsFilter {
  return { filter: { fieldName, inListFilter: { values, caseSensitive: true } } };
}

function fromChannel(value: string): AnalyticsFilter {
  return {
    filter: { fieldName: 'sessionDefaultChannelGroup', stringFilter: { matchType: 'EXACT', value } },
  };
}
