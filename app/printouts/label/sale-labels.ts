import { format, parse } from 'date-fns';
import { type ItemContent, sellableLots } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import { readDate } from '../../core/utils';
import type { LabelPrintConfig } from '../printing/print-config';
import { type DrugLabel, doseOf } from './drug-label';
import type { LabelFormValue } from './label-form-group';

export interface Pharmacist {
  pharmacistName?: string;
  licenseNo?: string;
}

const LABEL_DATE = 'dd/MM/yyyy';

/** Who hands the medicine to whom, and when: the same on every label of a sale. */
export function dispensing(
  patient: string | undefined,
  config: LabelPrintConfig,
  user: Pharmacist,
  now: Date,
): DrugLabel {
  return {
    date: format(now, LABEL_DATE),
    to: patient ?? '',
    from: config.content_from || user.pharmacistName || '',
    licenseNo: config.content_license_no || user.licenseNo || '',
  };
}

/** One label for each line of the receipt. */
export function saleLabels(lines: readonly DocumentLine[], dispensed: DrugLabel): DrugLabel[] {
  return lines.map((line, index) => {
    const content = line.content ?? {};
    const { remark, customer } = describedBy(content, line);
    return {
      ...content,
      ...dispensed,
      index,
      isPrintLabelAfterPaid: content.isPrintLabelAfterPaid !== false,
      medicine: line.displayName ?? '',
      medicineDescription: remark,
      suggestion: customer,
      numBreakfast: doseOf(content.numBreakfast),
      numLunch: doseOf(content.numLunch),
      numDinner: doseOf(content.numDinner),
      numBeforeBed: doseOf(content.numBeforeBed),
      displayDosageTable: content.displayDosageTable !== false,
    };
  });
}

/** What the label viewer starts with: the label as the cashier left it, else the product's own. */
export function labelToEdit(item: DocumentLine, held: ItemContent | null | undefined): LabelFormValue {
  const content = (held?.hasUpdate ? held : item.content) ?? {};
  return {
    ...content,
    ...describedBy(content, item),
    displayName: item.displayName,
    dosageUnitName: content.unit ?? item.dosageUnitName,
    exp: readLabelDate(content.exp) ?? readDate((item.stock ?? sellableLots(item.stocks ?? [])[0])?.expiredDate),
  };
}

/** Advice that the pharmacist has struck from a label stays off it. */
function describedBy(content: ItemContent, { remarks }: DocumentLine): { remark: string; customer: string } {
  const fallback = content.hasUpdate ? undefined : remarks;
  return {
    remark: content.medicineDescription || fallback?.remark || '',
    customer: content.suggestion || fallback?.customer || '',
  };
}

const readLabelDate = (text = '') => readDate(parse(text, LABEL_DATE, new Date())) ?? readDate(text);
