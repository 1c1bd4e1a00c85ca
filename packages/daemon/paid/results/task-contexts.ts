import type { SoldNamespace } from '../paid-services.ts';

/** What is noted with a task of each kind, so that its result can be read whenever it comes. */
export interface TaskContexts extends Record<SoldNamespace, object> {
  serp_organic: SearchContext;
  serp_maps: PinContext;
  llm_chatgpt: AnswerContext;
  llm_gemini: AnswerContext;
  kw_overview: KeywordsContext;
}

export interface SearchContext {
  keyword: string;
  /** Missing in what was sent before it was noted. */
  locationCode?: number;
  locationName: string | null;
  targetId: number | null;
  targetDomain: string | null;
  loadAio: boolean;
}

export interface PinContext {
  keyword: string;
  locationId: string | null;
  /** Latitude and longitude, joined by a comma. */
  coordinate: string;
  row: number;
  col: number;
  /** Names the grid that the point belongs to. */
  layout: string;
  targetCid: string | null;
  targetPlaceId: string | null;
  targetDomain: string | null;
  /** Tells a business whose listing nobody has found yet. */
  targetName?: string | null;
}

export interface KeywordsContext {
  keywords: string[];
  locationCode: number;
  languageCode: string;
}

export interface AnswerContext {
  prompt: string;
  engine: 'chatgpt' | 'gemini';
  locationCode: number;
}
