/*
 * Prints or exports a drug register as one continuous table. The register's form decides which
 * columns appear and in what order, while the table here only gives each a heading, alignment and
 * width. Both the PDF and the CSV take their rows from the base class, so they show the same
 * cells.
 */
import type { Cell } from '../../documents';
import { DrugRegisterTemplate, addressText, type ColumnLayout } from './drug-register-template';
import type { RegisterColumn } from './register-forms';

const COLUMNS: Record<RegisterColumn, ColumnLayout> = {
  no: ['ลำดับ', 'center', 12],
  date: ['วันที่ซื้อ/ขาย', 'center', 22],
  doctor: ['ผู้สั่งยา', 'left', 30],
  doctorAddress: ['ที่อยู่/ทำงานผู้สั่งยา', 'left', 30],
  from: ['ผู้ขาย', 'left', 30],
  to: ['ผู้ซื้อ', 'left', 30],
  toAddress: ['ที่อยู่ผู้ซื้อ', 'left', 30],
  item: ['ชื่อยา/สินค้า', 'left'],
  lotNo: ['เลขที่/อักษร\nของครั้งที่ผลิต', 'center', 30],
  quantity: ['จำนวน/ปริมาณ', 'center', 24],
  sumInStock: ['คงเหลือ', 'center', 24],
  signature: ['ลายมือ\nผู้มีหน้าที่ปฏิบัติการ', 'center', 30],
  remark: ['หมายเหตุ', 'left', 38],
};

/** A register with all its lines in one table, in the order of time. */
export class DrugRegisterByDateTemplate extends DrugRegisterTemplate {
  protected readonly remarkWords: [string, string] = ['PO: ', 'GR: '];
  /**
   * The base constructor has set `form` by the time this initialiser runs. A name from the form
   * replaces only the heading; alignment and width stay as above.
   */
  protected readonly columns = this.form.columns.map((key): [RegisterColumn, ColumnLayout] => {
    const [heading, ...measures] = COLUMNS[key];
    return [key, [this.form.columnNames?.[key] ?? heading, ...measures]];
  });

  override csv(): Promise<boolean> {
    return this.saveCsv(this.form.reportTitle, this.renderHead(), this.renderBody());
  }

  protected createHead(): Cell[] {
    const { place } = this.register;
    const { branchName, taxId, phoneNumber, email } = place;
    // The tax number is added only behind a branch name. Missing contact details are dropped
    // before joining, so an e-mail address alone has no leading space.
    return [
      branchName && taxId ? `${branchName} (เลขประจำตัวผู้เสียภาษี: ${taxId})` : branchName,
      addressText(place),
      [phoneNumber && `โทรศัพท์: ${phoneNumber}`, email && `อีเมล: ${email}`].filter(Boolean).join(' '),
    ];
  }
}
