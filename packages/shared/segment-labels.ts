/** What a person reads for each segment of Search Console queries. */
export const SEGMENT_LABELS = {
  brand: 'Brand',
  core_local: 'Core Local',
  general_service_guide: 'Service & Guide',
  conversational_prompt: 'Conversational',
  ambiguous_out_of_area: 'Out of Area',
  unattributed: 'Unattributed (queries Google withholds)',
} as const;
