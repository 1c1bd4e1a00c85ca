/**
 * Everyday words at which a description stops telling of the work. Their plurals needn't be listed. What trades write all
 * day is missing on purpose: "kids" have bathrooms, and "dead" is mostly a battery.
 */
const WORDS = [
  // People, and talking with them
  `miss, he, him, his, she, her, they, their, me, my, who, no one, nobody, someone, somebody, anyone, everyone,
   husband, hubby, wife, missus, spouse, partner, boyfriend, girlfriend, fiance, fiancee, ex, widow, widower,
   divorce, divorced, marriage, separation, split up, son, daughter, mother, mum, father, dad, parent, children,
   baby, newborn, toddler, brother, sister, uncle, aunt, aunty, cousin, niece, nephew, grandma, grandmother,
   grandpa, grandfather, gran, nan, nanna, lady, ladies, woman, bloke, gentleman, elderly, pensioner, refugee,
   student, friend, mate, flatmate, housemate, neighbour, next door, tenant, landlord, landlady, owner,
   occupant, occupier, resident, agent, manager, caretaker, concierge, carer, nurse, trustee, police, ambulance,
   ambo, rang, spoke, tell, told, ask, asked, please, pls, pay, owe, invoice, rude, grumpy, fussy, nightmare,
   hoarder`,
  // Getting in
  `lockbox, lock box, key safe, password, passcode, pw, login, unlocked, let`,
  // Absence
  `away, asleep, sleep, sleeping, holiday, overseas, interstate, abroad, wfh, fifo, night shift, nights, lives,
   vacant, always, never, until, till, til, weekend, monday, tuesday, wednesday, thursday, friday, saturday,
   sunday, mon, tue, tues, wed, thu, thur, thurs, fri`,
  // Health and trouble
  `sick, unwell, ill, illness, injury, injured, hospital, hosp, hospice, palliative, aged care, ndis, surgery,
   cancer, chemo, tumour, dialysis, diabetes, diabetic, dementia, alzheimer, parkinson, epilepsy, epileptic,
   seizure, asthma, asthmatic, allergy, allergies, allergic, copd, covid, arthritis, pacemaker, medication,
   meds, pregnant, pregnancy, ivf, miscarriage, disabled, disability, wheelchair, crutches, frail, had a fall,
   deaf, hearing, impaired, autism, autistic, adhd, ptsd, bipolar, anxiety, depressed, depression, suicide,
   drunk, addict, rehab, died, dying, deceased, funeral, violent, violence, abuse, abusive, avo, custody,
   evicted, bankrupt, jail, prison, parole, stolen, robbed, burgled`,
  // Where it is
  `st, rd, ave, tce, pde, cres, hwy, blvd, street, avenue, crescent, opposite`,
];

/** Words that trades need too, where they tell something: keys are cut, but also left "under the mat". */
const PHRASES = [
  '(?:key|fob|remote|card|code|cash|safe|spare|access)s? (?:(?:is|are|left|hidden|back) )?(?:in|inside|on|under|at|with|w|from|behind|by|near|via|through|thru)',
  '(?:code|pin|combo|number|no) (?:is )?\\d{2,}',
  '(?:house|place) (?:is|past|behind|near|next|empty)',
  'go (?:in|round|around|through|thru)',
  'home(?! (?:office|theatre|network))',
  'road(?! (?:test|base))',
  'oxygen(?! sensor)',
  '(?<!\\d[ -]?)strokes?',
  '(?:broke|bad|sore) (?:hip|knee|back)',
  '(?:hip|knee|shoulder|heart) (?:op|replacement|reconstruction|attack|condition)',
];

/** Where a description comes to speak of people, of getting in, of absence or of health, or says where a house is. */
export const TELLING_WORDS = new RegExp(
  `(?<![\\p{L}\\d])(?:(?:${WORDS.join(',').split(/,\s*/).join('|')})s?|${PHRASES.join('|')})(?![\\p{L}\\d])`,
  'iu',
);
