/**
 * Places that tell where a search is about when the site doesn't serve them: the states and the larger cities.
 * Left out are names that are also everyday words, such as ACT and Orange.
 */
export const AUSTRALIAN_PLACES: readonly string[] = [
  ...['New South Wales', 'NSW', 'Victoria', 'VIC', 'Queensland', 'QLD', 'South Australia', 'SA'],
  ...['Western Australia', 'WA', 'Tasmania', 'TAS', 'Northern Territory', 'NT'],
  ...['Sydney', 'Melbourne', 'Brisbane', 'Perth', 'Adelaide', 'Canberra', 'Hobart', 'Darwin'],
  ...['Gold Coast', 'Sunshine Coast', 'Central Coast', 'Newcastle', 'Wollongong', 'Geelong', 'Townsville'],
  ...['Cairns', 'Toowoomba', 'Ballarat', 'Bendigo', 'Launceston', 'Mackay', 'Rockhampton', 'Bundaberg'],
  ...['Hervey Bay', 'Gladstone', 'Wagga Wagga', 'Albury', 'Wodonga', 'Mildura', 'Shepparton', 'Tamworth'],
  ...['Port Macquarie', 'Coffs Harbour', 'Bunbury', 'Busselton', 'Geraldton', 'Kalgoorlie', 'Albany'],
  ...['Mandurah', 'Alice Springs', 'Mount Gambier'],
];
