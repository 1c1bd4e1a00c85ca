const MONTH =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)';
const WEEKDAY = '(?:mon|tues?|wed(?:nes)?|thu(?:rs?)?|fri|sat(?:ur)?|sun)(?:day)?s?';
const BEHIND =
  '(?:in|inside|on|under|at|with|w|from|behind|by|near|next|past|after|thru|through|via|above|below|beside|opposite)';
const DOOR = '(?:gate|door|entry|entrance|access|garage|laundry)s?';
const LOCK = '(?:gate|door|alarm|entry|access|garage|security|lock|padlock|keypad|panel|safe|box|pin)s?';
const HOME = '(?:house|place|home|property|unit)';

/** Words that trades use as well count only beside others: a stroke is also an engine's, and keys are cut. */
const TELLING = [
  // People
  `mrs?|ms|miss|madam|s?hes?|him|hers?|his|me|my|ex|friends?|(?:house|flat|room)?mates?|partner|girlfriend|boyfriend`,
  `husband|hubby|wife|missus|spouse|fiancee?|widow(?:er|ed)?|divorced?|separation|(?:split|broke) up`,
  `(?:grand|step)?(?:son|daughter|mother|father|parent|mum|dad)s?|grand(?:ma|pa|kids|child|children)|gran|nann?a?`,
  `brothers?|sisters?|uncle|aunt(?:y|ie)?|baby(?! grand| gate)|babies|toddler|newborn|twins|girls?|boys?`,
  `lady|ladies|bloke|woman|elderly|pension(?:er)?|refugees?|neighbou?rs?|tenants?|landlord|landlady|owners?|occupants?`,
  `occupier|residents?|agents?|carers?|nurse|manager|mgr|caretaker|concierge|trustee|police|cops|ambos?|please|pls`,
  `nobody|no ?one|someone|somebody|anyone|everyone|alone|lives|staying|rang|(?<!\\bo[ -])ring(?! main| gear| seal)`,
  `txt|texted|told|tell|spoke|asked?|pays|c/o|(?:inv|invoice|bill|send|pics?) (?:goes )?to`,
  // Getting in
  `(?:keys?|fobs?|swipe|access|entry|spare|cash|money|safe)(?: card)? (?:is |are |left |hidden |kept |back )*${BEHIND}`,
  `(?:spare|house|door|left|leave|hide|hidden) keys?|key ?safe|lock ?box|passcode|hide|hidden|combo (?:is |now )?\\d+`,
  `(?:passwords?|pw|login|wifi pass)(?= \\S)(?! (?:changed|reset|fixed|removed|updated|recovered|set|and|n|&)(?:$| ))`,
  `${LOCK} codes?|codes? (?:is |for \\S+ )?\\d+|${LOCK} (?:\\p{L}+ )?#?\\d{3,}(?! ?(?:x|mm|wide|high)\\b)`,
  `unlocked|(?:never|not|always|isnt|dont|doesnt|wont|kept?|is) lock(?:ed)?|(?:leave|left|is|${DOOR}) (?:it )?open`,
  `use (?:the )?(?:\\p{L}+ )?${DOOR}|(?:shut|close|lock) (?:the |all )?${DOOR}|leave (?:the )?(?:inv|invoice|bill|receipt)`,
  `lets?|dont|do not|beware|(?:jump|climb|reach) (?:the|over|thru|through)|go (?:in|thru|through|a?round|past|via|over)`,
  // Absence
  `away|asleep|sleeps?|sleeping|holidays?|vacation|overseas|interstate|abroad|cruis(?:e|ing)|wfh|fifo|vacant`,
  `(?:night|day|late) shift|works (?:nights|days|late|from|at|away)|at (?:work|uni)|(?:be|only|not|isnt) there|back from`,
  `(?:un)?till? (?:the |next |about |after )?(?:\\d+|noon|late|${MONTH}|${WEEKDAY})|\\d+(?:st|nd|rd|th)? (?:of )?${MONTH}`,
  `(?:back|due|on|the) (?:the )?\\d+(?:st|nd|rd|th)$|${WEEKDAY} ?(?:-|to|&) ?${WEEKDAY}|(?:on|every) ${WEEKDAY}|weekends?`,
  `(?:not|isnt|wasnt|always|never|is|are|be|when|if|only|gets?|got) home|just moved|moved (?:here|in|out)`,
  `home (?:alone|after|from|before|by|all|most|on|at|until|till?)|${HOME} (?:will be |sits )?empty`,
  // Health
  `(?<!\\d[ -]?)strokes?|cancer|chemo|dialysis|dementia|alzheimers?|parkinsons?|diabet(?:es|ic)|pregnant|miscarriage`,
  `disab(?:led|ility)|wheelchair|crutches|frail|bedridden|hosp(?:ital)?|hospice|palliative|(?<!tree )surgery|pacemaker`,
  `epilep(?:sy|tic)|seizures|asthma(?:tic)?|allerg(?:y|ic|ies)|anaphyla(?:xis|ctic)|autis(?:m|tic)|adhd|copd|ptsd`,
  `deaf|hard of hearing|sick|unwell|not well|ill(?:ness)?|injur(?:y|ed)|died|dying|deceased|funeral|suicid(?:e|al)`,
  `depressed|anxiety|phobi[ac]|drunk|addict|rehab|ndis|medication|meds|insulin|cataracts?|macular|arthritis|bipolar`,
  `covid|on oxygen|tumou?r|leuka?emia|avo|vro|violen(?:t|ce)|abus(?:e|ive)|custody|stolen|robbed|jail|prison`,
  `hoard(?:er|ing)|had a fall|(?:broke|broken|bad|sore) (?:hip|knee|wrist|ankle|back)`,
  `(?:hip|knee|wrist|ankle|shoulder|heart|eye|back) (?:op|operation|cond|condition|surgery|replacement|reconstruction|attack|trouble|pain)`,
  // Where it is
  `[a-z]{3,} (?:st|rd|ave?|tce|pde|cres|hwy|blvd)|(?:no|number|unit|apt|apartment|lot|rm) ?\\d+[a-z]?`,
  `opposite(?! side| end| wall)|next door|across (?:the )?(?:road|street)|${HOME} (?:is|with|w|past|after|near|behind|next)`,
  `(?:first|second|third|last|corner) (?:house|drive(?:way)?)`,
];

/** Where a description comes to speak of people, of getting in, of absence or of health, or says where a house is. */
export const TELLING_WORDS = new RegExp(`(?<![\\p{L}\\d])(?:${TELLING.join('|')})(?![\\p{L}\\d])`, 'iu');
