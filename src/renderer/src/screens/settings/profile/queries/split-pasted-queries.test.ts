import { expect, test } from 'vitest';
import { splitPastedQueries } from './split-pasted-queries.ts';

test.each([
  [
    'one a line, or between commas and semicolons',
    'plumber perth\r\nPlumber  Perth;emergency plumber,hot\twater',
    ['plumber perth', 'emergency plumber', 'hot water'],
  ],
  [
    'with figures of their own',
    '24 hour plumber, coffee 2000, size 12 dress\n4x4 hire\n1300 555 014',
    ['24 hour plumber', 'coffee 2000', 'size 12 dress', '4x4 hire', '1300 555 014'],
  ],
  [
    'with marks of their own',
    'o\'brien plumbing\n55" tv repair\n"best" cafe "perth"',
    ["o'brien plumbing", '55" tv repair', '"best" cafe "perth"'],
  ],
  [
    'in the marks of Google Ads',
    '[dentist near me]\n"kids dentist"\n“Dentist near me”',
    ['dentist near me', 'kids dentist'],
  ],
  [
    'from a list in a letter',
    '1. plumber perth\n2.\thot water\n•\tgas fitter\n- total tools',
    ['plumber perth', 'hot water', 'gas fitter', 'total tools'],
  ],
  [
    'with figures in the cells behind',
    '1\tdentures\t320\t4.50\n2\t24 hour dentist\t1,300\tA$3.20\nimplants\tAUD\t10K – 100K',
    ['dentures', '24 hour dentist', 'implants'],
  ],
  [
    'in several cells',
    'Service\tSuburb\tSearch volume\nblocked drain\tbalga\t20\nblocked drain\tPerth\tWA\t10\nplumber perth\tPerth',
    ['blocked drain balga', 'blocked drain Perth WA', 'plumber perth'],
  ],
  [
    'as lines of Google Ads without their headings',
    'Enabled\t[dentures]\tExact match\tPerth North\t12\nTotal: Account\t --\t --\t --\t12',
    ['dentures'],
  ],
  [
    'as lines of a CSV file without their headings',
    'plumber perth,120,"3,400",3.5%,4.2\nhot water,AUD,1900,$4.50',
    ['plumber perth', 'hot water'],
  ],
  ['from a column with its heading', 'Keywords\nplumber perth, hot water', ['plumber perth', 'hot water']],
  [
    'from a report of Google Ads, below a typed one',
    'implants\nSearch keyword report\t\t\n1 January 2026 - 31 January 2026\t\t\nKeyword status\tKeyword\tMatch type\nEnabled\t[dentures]\tExact match\nPaused\t"""kids dentist"""\tPhrase match\nTotal: Account\t --\t --',
    ['implants', 'dentures', 'kids dentist'],
  ],
  [
    'from Ads Editor, where a campaign has a line too',
    'Campaign\tBudget\tAd Group\tKeyword\nPerth\t20\t\t\nPerth\t\tDentists\tdentures',
    ['dentures'],
  ],
  [
    'from the CSV file of Search Console',
    'Top queries,Clicks,Impressions,CTR,Position\nplumber perth,120,3400,3.5%,4.2\n"plumber, perth",1,"1,200",0.1%,9',
    ['plumber perth', 'plumber, perth'],
  ],
  [
    'from a plan of pages',
    'Page\tTarget keywords\n/\tdentist bondi, bondi dentist\n/kids\t"kids dentist\nteen dentist"',
    ['dentist bondi', 'bondi dentist', 'kids dentist', 'teen dentist'],
  ],
  [
    'together with the suburb beside them',
    'Keyword\tSuburb\nplumber\tBalmain\nplumber glebe\tGlebe',
    ['plumber Balmain', 'plumber glebe'],
  ],
  [
    'from a CSV file with semicolons',
    '"#";"Keyword phrase";"Page"\n"1";"plumber perth";"https://acme.example/a,b"',
    ['plumber perth'],
  ],
])('searches are read %s', (_, text, searches) => {
  expect(splitPastedQueries(text)).toEqual(searches);
});
