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

/**
 * Further ones, which earlier imports left out of the jobs that they stored. None is also a usual name of people, streets or
 * places, or tells of a customer's health or support, as a "kerbless" shower may. Whatever is added later needs a set of its
 * own, or jobs that were stored without it would be imported again.
 */
export const LATER_TRADE_WORDS: ReadonlySet<string> = new Set(
  `callout insitu lge makesafe repl sml touchup
   2pac balustrading bullnose concreter coredrill cubby floorsanding flashings gabion gyprocking linemarking
   posthole purlin rebed refix reomesh ringlock sawcut sawcutting screeding shadowline shiplap skillion skirtings soffit
   spoondrain spoutings spraypaint spraypainted spraypainting squareset travertine weephole
   agline agpipe boxgutter cappings desludge dripline flexihose gasfitter hydrojet hydrojetted hydrojetting leachdrain
   macerator pumpout tpr watertank
   airconditioner airconditioning dvr foxtel genset microinverter multihead nvr offgrid optimisers powerline powerpole
   smartmeter starlink switchgear tastic vrf
   agapanthus bindii brushcut brushcutting cherrypicker deadwooding dethatch dethatched dethatching firepit geofabric
   lawnmowing leylandii oxalis rideon stumpgrinding topdress treelopper treelopping whippersnipper whippersnipping
   airbnb bubblewrap carseat declutter decluttered ewaste hardrubbish highpressure multiport pebblecrete removalist
   skipbin sofabed wheeliebin
   brakepad bullbar campervan dashcam dpf ebike headgasket headunit intercooler jetski lightbar motorhome paintless
   roofrack rwc sparkplug swaybar tierod tonneau towball
   adapter config ecommerce facebook hdd hotspot imac ipad iphone lcd macbook playstation subwoofer webpage wordpress
   xbox
   bainmarie blockout caesarstone catflap curtainrod fishtank flatpack flywire frontloader icemaker igniter keyless
   laminex lightbulb lockset panelift panellift rolladoor rollerblind shadesail softclose toploader towelrail velcro
   venetian ziptrak
   balayage blowdry cavoodle desex desexed desexing deshedding facepainting groodle hydrobath labradoodle macaron
   microchipped microchipping spoodle spraytan staffy updo
   cnc corflute eftpos gst headshot hivis lasercut livestream lodgement myob photobooth photoshoot quickbooks screenprint
   screenprinted screenprinting sheetmetal signwriter signwriting spitroast stocktake tshirt
   videography webdesign xero`.split(/\s+/),
);
