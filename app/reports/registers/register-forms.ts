/** The columns that the forms choose from. */
export type RegisterColumn =
  | 'no'
  | 'date'
  | 'doctor'
  | 'doctorAddress'
  | 'from'
  | 'to'
  | 'toAddress'
  | 'item'
  | 'lotNo'
  | 'quantity'
  | 'sumInStock'
  | 'signature'
  | 'remark';

/** One of the official forms ข.ย.9 to ข.ย.13. */
export interface RegisterForm {
  /** The form's code. */
  reportTitle: string;
  title: string;
  /** Of the layout by date. */
  columns: RegisterColumn[];
  /** Headings in place of the usual ones. */
  columnNames?: Partial<Record<RegisterColumn, string>>;
  /** Licensee and pharmacist sign every page. */
  signature?: boolean;
  /** It has a layout by product. */
  product?: boolean;
}

export const REGISTER_FORMS: Record<string, RegisterForm> = {
  report9: {
    reportTitle: 'แบบ ข.ย.9',
    title: 'บัญชีการซื้อยา',
    columns: ['no', 'date', 'from', 'to', 'item', 'lotNo', 'quantity', 'sumInStock', 'signature', 'remark'],
    product: true,
  },
  report10: {
    reportTitle: 'แบบ ข.ย.10',
    title: 'บัญชีการขายยาควบคุมพิเศษ',
    columns: ['no', 'date', 'from', 'to', 'item', 'lotNo', 'quantity', 'sumInStock', 'signature', 'remark'],
    product: true,
  },
  report11: {
    reportTitle: 'แบบ ข.ย.11',
    title: 'บัญชีการขายยาอันตราย เฉพาะรายการยาที่เลขาธิการคณะกรรมการอาหารและยากำหนด',
    columns: ['no', 'date', 'from', 'to', 'item', 'lotNo', 'quantity', 'signature', 'remark'],
    product: true,
  },
  report12: {
    reportTitle: 'แบบ ข.ย.12',
    title: 'บัญชีการขายยาตามใบสั่งของผู้ประกอบวิชาชีพเวชกรรม ผู้ประกอบโรคศิลปะ',
    columns: ['no', 'date', 'doctor', 'doctorAddress', 'to', 'toAddress', 'item', 'quantity', 'signature', 'remark'],
    columnNames: { to: 'ผู้ใช้ยา', toAddress: 'ที่อยู่ผู้ใช้ยา' },
  },
  report13: {
    reportTitle: 'แบบ ข.ย.13',
    title: 'บัญชีการขายยาส่งตามที่เลขาธิการคณะกรรมการอาหารและยากำหนด (อย.)',
    columns: ['no', 'date', 'to', 'toAddress', 'item', 'quantity', 'sumInStock', 'signature', 'remark'],
    signature: true,
  },
};
