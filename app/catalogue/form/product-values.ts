/*
 * Translates between a stored product and the flat values of its form. formValues fills every
 * field, with usual choices where the product has none, and its result type defines the controls.
 * productRecord goes the other way and takes what the form cannot show from the stored product. A
 * new field therefore needs a place in both, or it is lost on saving.
 */
import { amountOrNull, type ItemRecord } from '../../../contracts/rules';
import { doseOf } from '../../printouts';
import type { ItemData } from '../../services/products';

/** Goods that are bought but never sold, such as bags and leaflets: they have a cost and nothing else. */
export const COST_GOODS = 'cost_goods';
/**
 * A product may be stored with other days, such as 45; they are not filtered by this list.
 */
export const NOTICE_DAYS = [30, 60, 90, 180, 240];
/**
 * Each name is also the key of a checkbox value in the form, which lets productRecord look it up
 * directly.
 */
export const REGISTERS = ['report9', 'report10', 'report11', 'report12', 'report13'] as const;

/**
 * Used for a product without days of notice and when the last day is taken away.
 */
const USUAL_NOTICE = 90;

/**
 * The empty string is an empty field, which keeps it apart from an amount of 0.
 */
type Amount = number | '';

/** What the form starts with: the stored product, or the usual choices for a new one. */
export function formValues(item: ItemRecord | undefined) {
  const content = item?.content ?? {};
  const remarks = item?.remarks ?? {};
  // The preset is for new products only. A stored one without reports gets an empty list, or
  // editing it would add a register.
  const reports = item ? (item.reports ?? []) : ['report9'];
  // Only null and undefined become empty; a stored 0 is shown as `0`.
  const text = (value: unknown) => String(value ?? '');
  // The product may hold one number or a list, and flat makes a list of both: 45 gives [45], and
  // [30, 90] stays. A 0 is dropped, and the empty list that is left becomes [90] below.
  const days = [item?.noticeExpireBeforeDays ?? []].flat().filter(day => day > 0);
  return {
    pictureURL: text(item?.pictureURL) as string | undefined,
    category: text(item?.category?._id),
    itemType: item?.itemType || 'medicine',
    // The model makes up a `name` for a product that has none.
    displayName: text(item?.displayName),
    commonName: text(item?.commonName) as string | null,
    shortName: text(item?.shortName),
    status: item?.status || 'public',
    noticeExpireBeforeDays: days.length ? days : [USUAL_NOTICE],
    vatType: item?.vatType || 'vat7',
    unitName: '',
    pricePerUnit: '' as Amount,
    costPerUnit: (amountOrNull(item?.costPerUnit) ?? '') as Amount,
    barcode: '',
    sku: '',
    report9: reports.includes('report9'),
    report10: reports.includes('report10'),
    report11: reports.includes('report11'),
    report12: reports.includes('report12'),
    report13: reports.includes('report13'),
    manufacturer: text(item?.manufacturer),
    treatmentClasses: item?.treatmentClasses ?? [],
    isPrintLabelAfterPaid: item?.isPrintLabelAfterPaid !== false,
    dosageUnitName: text(item?.dosageUnitName),
    content_times: text(content.times),
    content_hours: text(content.hours),
    content_before_meals: !!content.beforeMeals,
    content_after_meals: !!content.afterMeals,
    content_immediately_after_meals: !!content.immediatelyAfterMeals,
    display_dosage_table: content.displayDosageTable !== false,
    content_num_breakfast: text(content.numBreakfast),
    content_num_lunch: text(content.numLunch),
    content_num_dinner: text(content.numDinner),
    content_num_before_bed: text(content.numBeforeBed),
    content_dosage: text(content.dosage),
    remark: text(remarks.remark),
    remarkCustomer: text(remarks.customer),
    remarkSeller: text(remarks.seller),
    remarkDistributor: text(remarks.distributor),
  };
}

/**
 * Follows from the object above. The casts there widen single fields, so that a picture can be
 * undefined, a common name null and an amount a number.
 */
export type ProductValues = ReturnType<typeof formValues>;

/** The record for the product service. What has no field in the form is carried over from the stored product. */
export function productRecord(values: ProductValues, stored: ItemRecord | undefined): ItemData {
  // Saved as both displayName and name, so the two agree after each save.
  const name = values.displayName.trim();
  // The part that both kinds of goods share. No category is written as null, not as an empty
  // string.
  const general = {
    _id: stored?._id ?? '',
    // Only a picture that was chosen or removed here: the stored one may have arrived since the form was filled.
    ...(values.pictureURL !== (stored?.pictureURL ?? '') && { pictureURL: values.pictureURL }),
    status: values.status,
    itemType: values.itemType,
    category: { _id: values.category || null },
    openStatus: stored?.openStatus === true,
    openItemDescription: stored?.openItemDescription ?? '',
    displayName: name,
    name,
    vatType: values.vatType,
  };
  // Cost goods end here, without doses, remarks or reports. Their cost is written on an edit too,
  // and the status is private whatever the control says.
  if (values.itemType === COST_GOODS)
    return { ...general, status: 'private', costPerUnit: values.costPerUnit, isPrintLabelAfterPaid: false };
  // An empty manufacturer becomes null, while the other texts stay empty strings. The flags from
  // breakfast to beforeBed have no field and come from the stored product. Unit, price, barcode,
  // sku and cost are added for a new product only, so the record of an edit does not mention them.
  return {
    ...general,
    noticeExpireBeforeDays: values.noticeExpireBeforeDays,
    dosageUnitName: values.dosageUnitName.trim(),
    refCode: stored?.refCode ?? '',
    commonName: values.commonName?.trim() ?? '',
    shortName: values.shortName.trim(),
    treatmentClasses: values.treatmentClasses,
    reports: REGISTERS.filter(register => values[register]),
    manufacturer: values.manufacturer.trim() || null,
    remarks: {
      remark: values.remark.trim(),
      customer: values.remarkCustomer.trim(),
      distributor: values.remarkDistributor.trim(),
      seller: values.remarkSeller.trim(),
    },
    content: {
      dosage: values.content_dosage.trim(),
      times: values.content_times.trim(),
      hours: values.content_hours.trim(),
      beforeMeals: values.content_before_meals,
      afterMeals: values.content_after_meals,
      immediatelyAfterMeals: values.content_immediately_after_meals,
      breakfast: !!stored?.content?.breakfast,
      lunch: !!stored?.content?.lunch,
      dinner: !!stored?.content?.dinner,
      beforeBed: !!stored?.content?.beforeBed,
      displayDosageTable: values.display_dosage_table,
      numBreakfast: doseOf(values.content_num_breakfast),
      numLunch: doseOf(values.content_num_lunch),
      numDinner: doseOf(values.content_num_dinner),
      numBeforeBed: doseOf(values.content_num_before_bed),
    },
    isPrintLabelAfterPaid: values.isPrintLabelAfterPaid,
    ...(!stored && {
      defaultPrice: values.pricePerUnit,
      defaultUnitName: values.unitName.trim(),
      defaultBarcode: values.barcode.trim(),
      sku: values.sku.trim(),
      costPerUnit: values.costPerUnit,
    }),
  };
}

/** The days of notice with one more, or one fewer. A product always has some. */
export function toggledNotice(days: readonly number[], day: number): number[] {
  // Both branches make a new array, so the sort below leaves the caller's list as it was.
  const next = days.includes(day) ? days.filter(known => known !== day) : [...days, day];
  // Sorted as numbers, because the default order compares text and puts 180 before 30. Tapping 60
  // turns [30, 90] into [30, 60, 90]; tapping 60 on [60] leaves nothing and gives [90].
  return next.length ? next.sort((a, b) => a - b) : [USUAL_NOTICE];
}
