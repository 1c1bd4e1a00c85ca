/**
 * What many trades write that isn't in the dictionary. Plurals, other forms of verbs and things such as a "downlight", made
 * of two words, needn't be listed. Left out is whatever people or places are called too, and what tells of a customer's health.
 */
export const TRADE_WORDS: ReadonlySet<string> = new Set(
  `abt frt mth ok reno sqm xtra arent cant couldnt didnt doesnt dont hadnt hasnt havent isnt shouldnt wasnt werent wont wouldnt
   callout insitu lge makesafe repl sml touchup
   astragal backfilled bifold colorbond colourbond cornicing coved earthwool ensuite fitoff fitout formply frameless gyprock
   mdf merbau nogging paver polycarb polycarbonate reo roadbase sarking scaff scotia screeded siliconed
   splashback chainmesh chainwire weldmesh sheeted portaloo underlay zincalume
   2pac balustrading bullnose capping concreter coredrill cubby flashing gabion kerbless posthole purlin rebed refix reomesh
   ringlock sawcut sawcutting screeding shadowline shiplap skillion skirting soffit spouting squareset travertine weephole
   backflow flexi greywater handbasin hotwater hwc hws hwu jetter lpg pvc retic roughin soakwell stormwater tmv
   agline agpipe desludge dripline gasfitter hydrojet macerator pumpout tpr
   cctv dimmable elec fluoro gpo isolator mcb nbn rcbo rcd submain tv
   dvr foxtel genset microinverter nvr offgrid optimiser powerline powerpole smartmeter starlink switchgear tastic
   aircon contactor ducted evap evaporative hvac r32 r410a regas thermocouple
   airconditioner airconditioning multihead vrf
   arborist brushcutter buxus callistemon deadwood dripper ewp grevillea greenwaste kikuyu lomandra mulcher murraya photinia
   topdress whippersnip woodchip
   agapanthus bindii brushcut brushcutting cherrypicker dethatch firepit geofabric leylandii oxalis rideon treelop treelopper
   whippersnipper whippersnipping
   algaecide chlorinator degreased ph redback
   airbnb carseat declutter ewaste hardrubbish highpressure multiport pebblecrete removalist skipbin sofabed wheeliebin
   cambelt carby cv lubed obd seater suv tailshaft tensioner towbar 4wd
   brakepad bullbar campervan dashcam dpf ebike headgasket headunit intercooler jetski lightbar motorhome paintless rwc swaybar
   tierod tonneau towball
   bluetooth cpu ethernet gpu hdmi ip nas pc pcb pdf recoded ssd ssl usb voip vpn wifi
   adapter config ecommerce facebook hdd hotspot imac ipad iphone lcd macbook playstation subwoofer webpage wordpress xbox
   bbq deadlatch deshed mortice rangehood rekey snib
   blockout caesarstone catflap curtainrod flatpack flywire frontloader icemaker igniter keyless laminex lockset panelift
   panellift rolladoor rollerblind shadesail softclose toploader towelrail velcro venetian ziptrak
   balayage blowdry cavoodle desex deshedding facepainting groodle hydrobath labradoodle macaron microchipped microchipping
   spoodle spraytan staffy updo
   bainmarie cnc corflute eftpos gst headshot hivis lasercut lightbulb livestream lodgement myob quickbooks roofrack sheetmetal
   signwriter signwriting spitroast stocktake tshirt videography webdesign xero`.split(/\s+/),
);
