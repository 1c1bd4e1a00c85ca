import { MONTHS } from '#shared/plain-date.ts';

/** Stands in a description where a name, a number or a street was removed. */
export const REMOVED = '[removed]';

/** What the names of streets end with and nothing else is called, so that they tell of one wherever they stand. */
export const ONLY_STREETS = 'rd|ave|tce|pde|cres|hwy|blvd|avenue|crescent';

/** Everyday words at which a description stops telling of the work. Their plurals needn't be listed. */
const WORDS = [
  // People, and talking with them. Tenants and agents are missing, as they report most faults.
  `he, him, his, she, her, they, their, me, my, who, no one, nobody, someone, somebody, anyone, everyone, husband, hubby,
   wife, missus, spouse, ex, boyfriend, girlfriend, fiance, fiancee, widow, widowed, widower, divorce, divorced,
   marriage, son, daughter, mum, dad, parent, newborn, toddler, uncle, aunt, aunty, cousin, niece, nephew, grandma,
   grandmother, grandpa, grandfather, gran, nan, nanna, lady, woman, bloke, gentleman, elderly, pensioner, refugee,
   friend, mate, flatmate, housemate, carer, trustee, caretaker, ambo, rang, spoke, tell, told, please, pls, pay, paid, owe,
   debt, invoice, rude, grumpy, fussy, nightmare, hoarder`,
  // Getting in, and absence
  `passcode, pw, knock on, asleep, sleep, sleeping, overseas, abroad, wfh, fifo, on holiday, on vacation, on leave, night shift,
   nights, lives`,
  // Health and trouble
  `unwell, ill, illness, hospice, palliative, cancer, chemo, tumour, dialysis, diabetes, diabetic, dementia, alzheimer,
   parkinson, epilepsy, epileptic, seizure, asthma, asthmatic, allergy, allergies, allergic, copd, covid, arthritis,
   bad back, pacemaker, medication, meds, pregnant, pregnancy, ivf, miscarriage, crutches, frail, had a fall, deaf,
   hard of hearing, incontinent, incontinence, passed away, autism, autistic, adhd, ptsd, bipolar, anxiety,
   mental health, depressed, depression, suicide, drunk, addict, deceased, funeral, violent, violence, abuse, abusive,
   avo, custody, family court, evicted, bankrupt, jail, prison, parole, robbed, burgled`,
  // Where it is
  `st|${ONLY_STREETS}`,
];

const KEY_WORK =
  'cut|copie[ds]|coded|programmed|new|car|one|suppl(?:y|ied)|fit(?:ted)?|install(?:ed)?|replaced?|made|master|allen|lost|broken?|snapped|removed';
const DAY = '(?:mon|tues|wednes|thurs|fri|satur|sun)day|weekend|weekday|mon|tue|wed|thur?|fri|xmas|christmas';
const BODY = 'arm|leg|hip|knee|shoulder|ankle|wrist|foot|heart|lung|kidney|liver|brain|eye';

/** What trades work on all day tells something only in company: homes are cleaned, and hospitals have lights. */
const PHRASES = [
  // Getting in
  `(?<!(?:\\d|${KEY_WORK}) )(?:keys?|lock ?box)(?! ?(?:${KEY_WORK}|safe|switch|pad|lock|alike|system|blank|barrel|stuck|broke))`,
  '(?:key|fob|remote|card|code|cash|safe|spare|access)s? (?:(?:is|are|left|hidden|back) )?(?:in|inside|on|under|at|with|w|from|behind|by|near|next|above|below|beneath|via|through|thru)',
  '(?:code|pin|combo|number|no|password) (?:is )?\\S*\\d{2,}|password is',
  '(?:dont|not|please|will|can) let|let (?:in|out|us|me|yourself)|go (?:in|round|around|through|thru)',
  '(?:not|never|always|left|kept|gate|is) (?:un)?locked|(?:always|left|kept) open|ring \\S+ first',
  // Who is where, and when
  'house is|(?:house|place|flat|unit|property) (?:past|behind|next|empty|vacant)|opposite the|at (?:no|number) \\d',
  '(?<=\\p{L}{3} )(?:street|road)(?! (?:light|lamp|tree|sign|side|test|base|number|front))',
  '(?<=\\p{L} )(?:next door|neighbours?(?! (?:fence|side|wall)))|split up',
  '(?:not|at|is|be|back|gets?) home|home (?:after|from|by|till?|until|at|all|on|only|alone|before|between|now|today)',
  `(?:until|till?|away|gone) (?:\\d|${DAY}|(?:${MONTHS.join('|')})\\p{L}*)|(?:home|by|on|after|before|next|every) (?:${DAY})|alone at`,
  '(?:is|are|s|re|be|go|goes|going) away|away (?:till?|until|for|on|at|this|next|in)|gone (?:for|to|till?|until)',
  // Health
  '(?:in|to|from|of) (?:the )?hosp(?:ital)?(?! (?:ward|bed|theatre|car|grounds))|(?:in|has|uses) (?:a )?wheelchair',
  '(?:new|has|have|with) baby(?! (?:gate|seat|grand))|baby (?:due|inside|locked|asleep)',
  `(?:broken?|fractured|bad|sore|crook|injured) (?:${BODY})|cant (?:lift|walk|climb|bend)`,
  `(?:${BODY}) (?:op|operation|replacement|reconstruction|attack|condition|failure|surgery|trouble|transplant)`,
  `sick(?! (?:palm|tree|plant|lawn))|oxygen(?! sensor)|(?<!\\d[ -]?)strokes?|(?:has|just|recently|${RegExp.escape(REMOVED)}) died`,
  // Most illnesses are known by how their names end.
  'hiv|hep [a-c]|obes(?:e|ity)|\\p{L}{2,}(?:itis|aemia|plegi[ac]|phreni[ac]|sclerosis|porosis)',
];

/** Where a description comes to speak of people, of getting in, of absence or of health, or says where a house is. */
export const TELLING_WORDS = new RegExp(
  `(?<![\\p{L}\\d])(?:(?:${WORDS.join(',').split(/,\s*/).join('|')})s?|${PHRASES.join('|')})(?![\\p{L}\\d])`,
  'iu',
);
