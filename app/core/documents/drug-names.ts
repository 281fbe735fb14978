// Reads what people type as the name of a drug: which words name a substance, and which only say in what form it comes.

/** One of the drugs that a name lists. */
export interface Ingredient {
  /** In lower case, as they are spelt. */
  substances: string[];
  /** Its salts, esters and the like, by their sound. */
  salts: string[];
}

const LATIN_SOUNDS: [RegExp, string][] = [
  [/ph/g, 'f'],
  [/th/g, 't'],
  [/ch|ck|k/g, 'c'],
  [/y/g, 'i'],
  [/z/g, 's'],
  [/[ao]e(?=.)/g, 'e'],
  [/(?<=...)(es?|s)$/, ''],
];

// Names of drugs come into Thai by ear, and no two people hear the same tones, lengths and silent letters.
const THAI_SOUNDS: [RegExp, string][] = [
  [/.\u0e4c/g, ''],
  [/[\u0e47-\u0e4b]/g, ''],
  [/[ศษส]/g, 'ซ'],
  [/[ธฑฒถ]/g, 'ท'],
  [/ภ/g, 'พ'],
  [/ณ/g, 'น'],
  [/\u0e35/g, '\u0e34'],
  [/\u0e39/g, '\u0e38'],
];

/** One spelling for all that sound alike: amoxycillin is amoxicillin, indometacin is indomethacin, plurals are singulars. */
function soundOf(word: string): string {
  return rewritten(word, [...LATIN_SOUNDS, ...THAI_SOUNDS]).replace(/(\D)\1/g, '$1');
}

function rewritten(text: string, rules: [RegExp, string][]): string {
  return rules.reduce((text, [from, to]) => text.replace(from, to), text);
}

// Looser still, for telling whether two names are one; the words around a name can't be found by these.
const LIKENESSES: [RegExp, string][] = [
  // An acid and its salts: valproic acid, sodium valproate.
  [/(?<=.{5})at$/, 'ic'],
  [/^iodid$/, 'iodin'],
  [/(.)\u0e31ย/g, 'ไ$1'],
  [/\u0e31ล/g, '\u0e31น'],
  [/^แอ/, 'อ'],
  [/เ([ก-ฮ])/g, '$1\u0e34'],
  [/ะ/g, ''],
  [/ร/g, 'ล'],
  [/ป/g, 'พ'],
  [/ต/g, 'ท'],
  [/ก/g, 'ค'],
  [/(\D)\1/g, '$1'],
];

export const likenessOf = (word: string): string => rewritten(soundOf(word), LIKENESSES);

const sounds = (words: string) => words.normalize('NFKC').trim().split(/\s+/).map(soundOf);

const SALTS = sounds(`
  sodium sod na potassium pot calcium ca magnesium aluminium aluminum zinc ammonium lithium silver
  meglumine olamine diolamine diethylamine diethylammonium epolamine trometamol tromethamine erbumine lysine arginine
  benzathine choline
  chloride hcl bromide hbr fluoride oxide peroxide hydroxide sulfide sulfate bisulfate sulfonate phosphate nitrate
  carbonate silicate borate acetate citrate maleate malate tartrate succinate fumarate lactate gluconate oxalate
  besylate besilate mesylate mesilate tosylate esylate edisylate camsylate napsylate isethionate pamoate embonate
  benzoate hyclate lactobionate teoclate orotate aspartate gallate glycinate edetate xinafoate mucate tannate
  propionate valerate butyrate caproate furoate pivalate acetonide enanthate cypionate decanoate undecanoate
  undecylenate palmitate stearate estolate aceponate etabonate etexilate axetil proxetil pivoxil cilexetil medoxomil
  mofetil disoproxil alafenamide marboxil
  acid base hydrogen methyl ethyl propyl isopropyl butyl benzyl phenyl acetyl amino hydroxy glycol alcohol saline
`);

const THAI_SALTS = sounds(`
  โซเดียม โพแทสเซียม โปแตสเซียม โพแตสเซียม โปรแตสเซียม แคลเซียม แมกนีเซียม อะลูมิเนียม อลูมิเนียม แอมโมเนียม
  คลอไรด์ โบรไมด์ ออกไซด์ ไฮดรอกไซด์ ซัลเฟต ซัลเฟท ฟอสเฟต ฟอสเฟท ไนเตรต ไนเตรท คาร์บอเนต อะซิเตต อะซิเตท อะซิเทต แอซีเทต
  ซิเตรต ซิเตรท มาลีเอต มาลีเอท มาเลเอต ทาร์เทรต ทาร์เตรต ซักซิเนต ฟูมาเรต แลคเตต กลูโคเนต เบซิเลต เมซิเลต ไฮเคลต
  โพรพิโอเนต โปรปิโอเนต วาเลอเรต วาเลอเรท ฟูโรเอต อะซิโทไนด์ อะเซโทไนด์ อะซีโตไนด์ สเตียเรต แอซิด
`);

const OTHER_WORDS = sounds(`
  hydrate anhydrous micronized dried activated purified liposomal recombinant human natural synthetic
  tablet tab caplet capsule cap softgel pill syrup syr suspension susp solution sol soln elixir mixture emulsion liquid
  linctus tincture injection inj injectable infusion vial ampoule amp cream ointment oint gel emulgel lotion paste balm
  liniment foam shampoo soap drop spray powder granule sachet patch plaster suppository supp pessary enema lozenge
  pastille troche inhaler inhalation nebule nebuliser aerosol mdi mouthwash gargle wash rinse oil water extract bottle
  tube strip pack box dose
  oral ophthalmic ophth eye ear otic nasal nose topical external vaginal rectal dental buccal sublingual transdermal skin
  mouth throat intravenous intramuscular subcutaneous respiratory sterile
  coated film sugar enteric gastro resistant chewable dispersible orodispersible effervescent soluble dry soft hard
  release extended sustained prolonged modified controlled delayed slow long acting retard depot forte plus extra max
  mild strong compound complex combination formula free flavour flavor flavoured flavored orange mint strawberry
  adult child children kid junior infant baby paediatric alpha alfa beta gamma anti vitamin vit
  gram milligram microgram mcg meq mmol unit percent per usp gpo
  drug medicine medication group class family type derivative allergy allergic all and with the other related rash
  for use from equivalent equiv contains containing each day daily hour normal dextrose diluent concentrate lyophilized
  odt pressurised metered actuation puff aqueous prefilled syringe preservative pen penfill cartridge leaf root seed fruit herb herbal
  cough itch itching swelling urticaria angioedema anaphylaxis severe suspected history
`);

const OTHER_THAI_WORDS = sounds(`
  ไฮเดรต ไฮเดรท แอนไฮดรัส ยาเม็ด ยาน้ำ ยาฉีด ยาทา ยากิน ยาผง ยาอม ยาพ่น ยาสูด ยาเหน็บ ยาสอด ยาสวน ยาหยอด ยาป้าย ชนิด เม็ด
  แคปซูล น้ำเชื่อม แขวนตะกอน สารละลาย สารสกัด น้ำมัน ครีม ขี้ผึ้ง โลชั่น สเปรย์ แชมพู แผ่นแปะ เคลือบ ฟิล์ม น้ำตาล เคี้ยว ฟองฟู่
  หยอดตา หยอดหู หยอดจมูก ป้ายตา ป้ายปาก พ่นจมูก พ่นคอ บ้วนปาก ล้างตา ล้างแผล ทวารหนัก ช่องคลอด ผิวหนัง ภายนอก เฉพาะที่
  รับประทาน ออกฤทธิ์นาน ออกฤทธิ์ สำหรับ เด็ก ผู้ใหญ่ สูตร ผสม วิตามิน มิลลิกรัม มิลลิลิตร ไมโครกรัม เปอร์เซ็นต์ ยูนิต
  กลุ่ม ตระกูล ประเภท ทุกตัว ทั้งหมด ผื่น
  เชื่อม ขนาด ความแรง เข้มข้น รสส้ม รสองุ่น รสมินต์ รสสตรอเบอร์รี่ กลิ่น สมุนไพร องค์การเภสัชกรรม
  มีอาการ อาการ แล้ว ทำให้ รุนแรง บวม ลมพิษ หายใจ ประวัติ สงสัย ตอนเด็ก ตั้งแต่
`);

/** Too short to be looked for inside a name: they count at its beginning, or alone. */
const THAI_OPENINGS = new RegExp(`^(${sounds('เคย กิน ทาน ใช้ ฉีด ตัวยา ยา ที่มี กรด').join('|')})+`);
const SHORT_THAI_WORDS = sounds('น้ำ ผง เจล ฉีด ทา กิน พ่น อม ตา หู จมูก ปาก กรัม ซีซี ขวด แผง ซอง หลอด กล่อง แห้ง ทุก');

const longestFirst = (words: string[]) => words.toSorted((one, other) => other.length - one.length).join('|');

// Dihydrochloride, sesquihydrate, butylbromide: a counted or joined salt is a salt.
const COUNTS = sounds('mono di tri tetra penta hexa hepta hemi sesqui bi bis sub hydro hydrogen methyl ethyl butyl');
const counted = (words: string[]) => new RegExp(`^(?:${longestFirst(COUNTS)})*(${longestFirst(words)})$`);
const SALT = counted(SALTS);
const HYDRATE = counted(sounds('hydrate basic'));
const THAI_COUNTS = longestFirst(sounds('โมโน โมโนไฮโดร ได ไตร เฮมิ ไบ ไฮโดร'));
const THAI_FILLING = new RegExp(`(?:${THAI_COUNTS})*(${longestFirst([...THAI_SALTS, ...OTHER_THAI_WORDS])})`, 'g');

const INHALER = /haler$/;

/** What is written in ways that no rule of sound brings together. */
const SPELLINGS: [RegExp, string][] = [
  [/เเ/g, 'แ'],
  // Only its tone mark tells "allergic to" from the end of lorazepam.
  [/แพ้/g, ' '],
  [/\bpen\W*(?:vk?|g)\b/g, 'penicillin'],
  [/amox[iy]?\W?clav\b/g, ' amoxicillin clavulanate'],
  [/\bco\W(?=trim)/g, 'co'],
  [/\bsul(?:f|ph)onamides?\b/g, 'sulfa'],
  [/\bferr(?:ous|ic)\b|เฟอร์รัส/g, ' iron '],
  ...Object.entries({ เอ: 'a', บี: 'b', ซี: 'c', ดี: 'd', อี: 'e', เค: 'k' }).map(([said, letter]): [RegExp, string] => [
    new RegExp(`วิตามิน\\s*${said}`, 'g'),
    ` vitamin ${letter}`,
  ]),
];

/** "Vitamin B1-6-12", "vit B1, B6" */
const B_VITAMINS = /(?:\bvit(?:amin)?|วิตามิน)\W*b((?:\W*b?(?:12|[1-9])(?!\d))+)/g;

const SHORTEST_NAME = 3;

export function ingredientsOf(name: string): Ingredient[] {
  const text = name
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .toLowerCase();
  return rewritten(text, SPELLINGS)
    .replace(B_VITAMINS, (_, numbers: string) => numbers.replace(/\D*(\d+)/g, ' vitamin b$1 '))
    .split(/[,;/+&()\n]|\b(?:and|with|or)\b|และ|หรือ|กับ/)
    .map(ingredientOf);
}

function ingredientOf(text: string): Ingredient {
  const substances: string[] = [];
  const salts: string[] = [];
  const withoutVitamins = text.replace(
    /(?:\bvit(?:amin)?|วิตามิน)\W*([a-k])(?![a-z])[ -]?(\d{1,2}(?!\d))?/g,
    (_, letter, number) => {
      substances.push(`vitamin${letter}${letter === 'b' ? (number ?? '') : ''}`);
      return ' ';
    },
  );
  for (const word of withoutVitamins.match(/[a-z]+/g) ?? []) {
    const sound = soundOf(word);
    const salt = SALT.exec(sound)?.[1];
    if (salt) salts.push(salt);
    else if (
      word.length >= SHORTEST_NAME &&
      !OTHER_WORDS.includes(sound) &&
      !HYDRATE.test(sound) &&
      !INHALER.test(sound)
    )
      substances.push(word);
  }
  // Thai has no blanks between its words: the known ones are cut out, and what is left names substances.
  for (const run of withoutVitamins.match(/[\u0e01-\u0e4e]+/g) ?? []) {
    const rest = soundOf(run).replace(THAI_FILLING, (_, word: string) => {
      if (THAI_SALTS.includes(word)) salts.push(word);
      return ' ';
    });
    const words = rest.split(' ').map(word => word.replace(THAI_OPENINGS, ''));
    substances.push(...words.filter(word => word.length >= SHORTEST_NAME && !SHORT_THAI_WORDS.includes(word)));
  }
  return { substances, salts };
}
