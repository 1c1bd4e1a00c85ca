/** What was changed on a page by the time of a round of checks, and has stayed so */
export interface Edit {
  site: string;
  page: string;
  daysAgo: number;
  /** Where they are left out, only the text was rewritten. */
  title?: string;
  links?: (pages: string[]) => string[];
}

export const EDITS: Edit[] = [
  { site: 'saltpan-lane-catering', page: '/menus', daysAgo: 2, title: 'Christmas menus' },
  { site: 'saltpan-lane-catering', page: '/weddings', daysAgo: 2, title: 'Christmas menus' },
  {
    site: 'tidewell-plumbing',
    page: '/hot-water',
    daysAgo: 2,
    title: 'Hot water systems in Geelong, with prices',
    links: (pages) => [...pages, '/hot-water/electric', '/hot-water/gas', '/hot-water/heat-pump'],
  },
  { site: 'tidewell-plumbing', page: '/services/blocked-drains?suburb=belmont', daysAgo: 2 },
  {
    site: 'tidewell-plumbing',
    page: '/services/gas-fitting',
    daysAgo: 17,
    title: 'Licensed gas fitter in Geelong and the Bellarine',
  },
  { site: 'tidewell-plumbing', page: '/', daysAgo: 17, links: (pages) => pages.slice(0, -2) },
  { site: 'tidewell-plumbing', page: '/guides/running-toilet', daysAgo: 17 },
];
