/**
 * What trades write that isn't in the dictionary. Plurals, verbs with "re-" and things such as a "downlight", made of two
 * words, needn't be listed. Makers' names are left out, since people have the same.
 */
export const TRADE_WORDS: ReadonlySet<string> = new Set(
  `4wd 4x4 abt adas agapanthus aggi agi aircon algaecide antifoul antifouled arborist arent astragal backfill
   backfilled backflow backsplash bandicoot batt bbq bibcock bichon bifenthrin bifold bindi bindii blockout
   bluestone bluetooth boltless boomlift brushcut brushcutter brushcutting bsp btwn bullnose buxus callistemon
   cambelt carby cat5 cat6 catback cavoodle cct cctv chainmesh chainwire chlorinator cleanout codepad coilpack
   colorbond colourbond contactor coredrill corflute cornicing couldnt cpu crimsafe crossmember cv cyanuric dac
   dampcourse deadlatch deadlatches deadwooded deadwooding deglazed degrease degreased degreaser degreasing dektite dematted
   dematting descaler deshed deshedded deshedding desilt desludge detangle dethatch dethatched dethatching devan
   dewatering diag didnt diffuser digitiser dimmable dishdrawer doesnt dont draincock
   dripline dripper driveline ducted dvr earthmoving earthwool egr elec ensuite ethernet eucalypt ev evap
   evaporative ewp fipronil fitoff fitout flashings flatpack flexi flexipoint floc flocced flued fluoro fluro formply
   frameless frangipani frt galv gasketed genset glasswool gpo gpu greenwaste grevillea greywater groodle gumtree
   gyprock gyprocked handbasin hasnt havent hdd hdmi hdpe headgasket hotspot hotwater hvac hwc hws hwu hydrojet
   hydrojetted hydronic igr imap inground intercooler ip ip56 isnt isolator jetter jumpstart keyring kikuyu kwila
   labradoodle lan lcd leafblower leds leylandii lhs linemarking linished lm lomandra lpg m10 m12 m3 maltese
   masterkeyed mcb mdf merbau microinverter mig mins moodle mortice mpr mstr mth mulcher multimeter multiport
   murraya nailgun nas nbn nogging npt nr nvr o2 obd offcuts ok oled oring overlocker panelbeating paver pavered
   pax pc pcb pce pex ph photinia pir plasterboarded polesaw polycarb polycarbonate polyfilla pos pre preclean prewash
   propress prv psu ptr pumpout pvc pyro r32 r410a rangehood rcbo rcd rebed recirc redback regas rekey relamped
   reno reo resiliconed retic rhs rideon ridgecap roadbase rockwool roofline rotators roughin rpz rsj rwc sarking
   sawcut scaff scissorlift scotia screeded screeding sheeted sheetrock sheoak shih shouldnt showerhead signwriting
   siliconed siliconing skillion skirtings slatting smtp snib soaker soakwell softclose sparkplug spitters
   splashback splashguard splitter spoodle spraypaint sqm ssd staffy stns stormwater stripout stumpgrind submain
   subwoofer suv swipecard switchgear tailshaft tekscrew telehandler tensioner termimesh thermocouple thermofan
   tierod tig tmv tnt topdress topdressed topup touchup towbar swaybar tox tpr trackpad transaxle trapway travertine troweled tv
   tx txv tzu undersink uplights upstand upvc usb vacd venetian voc vpn wallmount wallmounted washdown washup wasnt
   watermain weathertex weephole werent westringia whitegoods whippersnip whippersnipped whippersnippers wifi wks wof woodchip
   wouldnt xtra zincalume`.split(/\s+/),
);
