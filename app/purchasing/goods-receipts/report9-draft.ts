import { FormControl, FormGroup } from '@angular/forms';
import type { DocumentLine } from '../../core/documents';
import { lotEntryOf, type LotEntry } from '../../services/purchasing';

const control = <Value>(value: Value) => new FormControl(value, { nonNullable: true });

function rowOf(line: DocumentLine) {
  const { isRegistered, lotNo, manufacturedDate, expiredDate } = lotEntryOf(line);
  const form = new FormGroup({
    isRegistered: control(isRegistered),
    lotNo: control(lotNo),
    manufacturedDate: control<string | null>(manufacturedDate),
    expiredDate: control<string | null>(expiredDate),
  });
  return { line, form };
}

export type Report9Row = ReturnType<typeof rowOf>;

/** What is entered for a goods receipt's lines. It outlives the dialog: fifty lot numbers are not typed twice. */
export class Report9Draft {
  readonly rows: Report9Row[];
  /** The day on which the goods count as taken in, once one is chosen. */
  date: Date | undefined;

  constructor(lines: readonly DocumentLine[]) {
    this.rows = lines.map(rowOf);
  }

  /** One for each line. A day that was refused before the dialog was last closed is an empty field now. */
  get entries(): LotEntry[] {
    return this.rows.map(({ form }) => {
      const { manufacturedDate, expiredDate, ...entry } = form.getRawValue();
      return { ...entry, manufacturedDate: manufacturedDate ?? '', expiredDate: expiredDate ?? '' };
    });
  }
}
