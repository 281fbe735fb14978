import { isNumeric } from '../../core/utils';
import { words } from '../printing/markup';

/** A number of tablets or spoons, or the words for it ("ครึ่ง", "1/2"); the empty text is no dose. */
export type Dose = number | string;

/** What one label says. Dates are "DD/MM/YYYY". */
export interface DrugLabel {
  /** The place of its line on the receipt. */
  index?: number;
  isPrintLabelAfterPaid?: boolean;
  date?: string;
  /** The pharmacist. */
  from?: string;
  licenseNo?: string;
  /** The patient. */
  to?: string;
  medicine?: string;
  medicineDescription?: string;
  takeDescription?: string;
  suggestion?: string;
  dosage?: Dose;
  /** Times a day. */
  times?: Dose;
  /** Every so many hours. */
  hours?: Dose;
  unit?: string;
  exp?: string;
  beforeMeals?: boolean;
  afterMeals?: boolean;
  immediatelyAfterMeals?: boolean;
  numBreakfast?: Dose;
  numLunch?: Dose;
  numDinner?: Dose;
  numBeforeBed?: Dose;
  displayDosageTable?: boolean;
}

const FIXED_WORDS = {
  date: 'DATE',
  patient_name: 'Patient Name',
  description: 'Description',
  pharmacist: 'Pharmacist',
  unit: 'หน่วย',
  dosage_prefix: 'ใช้ครั้งละ',
  before_meals: 'ก่อนอาหาร',
  after_meals: 'หลังอาหาร',
  immediately_after_meals: 'หลังอาหารทันที',
  times_prefix: 'วันละ',
  times_unit: 'ครั้ง',
  hours_prefix: 'ทานทุกๆ',
  hours_unit: 'ชั่วโมง',
  breakfast: 'เช้า',
  lunch: 'กลางวัน',
  dinner: 'เย็น',
  before_bed: 'ก่อนนอน',
};

export type LabelWords = typeof FIXED_WORDS;

/** The table `label_template` in the label language, which is chosen apart from that of the pages. */
export type LabelTranslateMessages = Readonly<Record<string, unknown>>;

export function labelWords(table: LabelTranslateMessages | null | undefined): LabelWords {
  const given = Object.entries(table ?? {}).filter(([, word]) => word && typeof word === 'string');
  return { ...FIXED_WORDS, ...Object.fromEntries(given) };
}

/** A number when it is one, else the text: half a tablet must reach the patient's label. */
export function doseOf(value: unknown): Dose {
  if (isNumeric(value)) return Number(value) > 0 && Number.isFinite(Number(value)) ? Number(value) : '';
  return typeof value === 'string' ? value.trim() : '';
}

export interface Meal {
  name: string;
  dose: Dose;
  /** Its cell in the dosage table. */
  amount: string;
}

export function mealsOf(label: DrugLabel, say: LabelWords): Meal[] {
  const meal = (name: string, given: Dose | undefined) => {
    const dose = doseOf(given);
    return { name, dose, amount: words(dose, typeof dose === 'number' && label.unit) || '-' };
  };
  return [
    meal(say.breakfast, label.numBreakfast),
    meal(say.lunch, label.numLunch),
    meal(say.dinner, label.numDinner),
    meal(say.before_bed, label.numBeforeBed),
  ];
}

/** How much to take, and when in the day. */
export function takeDescription1(label: DrugLabel, say: LabelWords): string {
  const dosage = doseOf(label.dosage);
  const namesUnit = typeof dosage === 'string' && !!label.unit && dosage.includes(label.unit);
  return words(
    dosage && words(typeof dosage === 'number' && say.dosage_prefix, dosage, !namesUnit && (label.unit || say.unit)),
    label.beforeMeals && say.before_meals,
    label.afterMeals ? say.after_meals : label.immediatelyAfterMeals && say.immediately_after_meals,
    ...mealsOf(label, say).map(({ name, dose }) => dose && name),
  );
}

/** How often to take it, and until when it keeps. */
export function takeDescription2(label: DrugLabel, say: LabelWords): string {
  const counted = (prefix: string, dose: Dose, unit: string) =>
    typeof dose === 'number' ? words(prefix, dose, unit) : dose;
  return words(
    counted(say.times_prefix, doseOf(label.times), say.times_unit),
    counted(say.hours_prefix, doseOf(label.hours), say.hours_unit),
    label.exp && `(EXP: ${label.exp})`,
  );
}
