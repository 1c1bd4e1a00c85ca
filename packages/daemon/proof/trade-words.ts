/**
 * What many trades write that isn't in the dictionary. Plurals, verbs with "re-" and things such as a "downlight", made of two
 * words, needn't be listed. Makers' names are left out, since people have the same.
 */
export const TRADE_WORDS: ReadonlySet<string> = new Set(
  `abt frt mth ok reno sqm xtra arent cant couldnt didnt doesnt dont hadnt hasnt havent isnt shouldnt wasnt werent wont wouldnt
   astragal backfilled bifold colorbond colourbond cornicing coved earthwool ensuite fitoff fitout formply frameless gyprock
   gyprocked mdf merbau nogging paver polycarb polycarbonate reo roadbase sarking scaff scotia screeded siliconed
   splashback chainmesh chainwire weldmesh sheeted portaloo underlay zincalume
   backflow flexi greywater handbasin hotwater hwc hws hwu jetter lpg pvc retic roughin soakwell stormwater tmv
   cctv dimmable elec fluoro gpo isolator mcb nbn rcbo rcd submain tv
   aircon contactor ducted evap evaporative hvac r32 r410a regas thermocouple
   arborist brushcutter buxus callistemon deadwooded dripper ewp grevillea greenwaste kikuyu lomandra mulcher murraya photinia
   topdressed whippersnip woodchip
   algaecide chlorinator degreased ph redback
   cambelt carby cv lubed obd seater suv tailshaft tensioner towbar 4wd
   bluetooth cpu ethernet gpu hdmi ip nas pc pcb pdf recoded ssd ssl usb voip vpn wifi
   bbq deadlatch deshed mortice rangehood rekey snib`.split(/\s+/),
);
