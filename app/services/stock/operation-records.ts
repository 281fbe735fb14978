import { MovementType } from '../movements';

/** What each operation is called in the product's history and on the stock card. */
export const RECORDS = {
  add: {
    historyType: 'stock:create',
    title: 'เพิ่มสต๊อกสินค้า',
    movement: MovementType.DIRECT_STOCK_IN,
    remark: 'เพิ่มสต๊อกสินค้า',
  },
  edit: { historyType: 'stock:update', title: 'แก้ไขสต๊อกสินค้า' },
  delete: {
    historyType: 'stock:delete',
    title: 'ลบสต๊อกสินค้า',
    movement: MovementType.DIRECT_STOCK_OUT,
    remark: 'ลบสต๊อกสินค้า',
  },
  remove: {
    historyType: 'stock:delete',
    title: 'ลบสต๊อกสินค้า',
    movement: MovementType.REMOVE_STOCK,
    remark: 'ลบสต๊อกสินค้า',
  },
  increase: {
    historyType: 'stock:adjust_stock:increment',
    title: 'ปรับสต๊อกสินค้า',
    movement: MovementType.ADJUSTMENT_IN,
    remark: 'ปรับเพิ่ม/ลดสต๊อก',
  },
  decrease: {
    historyType: 'stock:adjust_stock:decrement',
    title: 'ปรับสต๊อกสินค้า',
    movement: MovementType.ADJUSTMENT_OUT,
    remark: 'ปรับเพิ่ม/ลดสต๊อก',
  },
  transferOut: {
    historyType: 'stock:transfer_stock_out',
    title: 'ย้ายสต๊อกออก',
    movement: MovementType.TRANSFER_OUT,
    remark: 'ย้ายสต๊อกสินค้าออก',
  },
  transferIn: {
    historyType: 'stock:transfer_stock_in',
    title: 'ย้ายสต๊อกเข้า',
    movement: MovementType.TRANSFER_IN,
    remark: 'ย้ายสต๊อกสินค้าเข้า',
  },
  clear: {
    historyType: 'stock:clear',
    title: 'เคลียร์สต๊อกสินค้า',
    movement: MovementType.REMOVE_NEGATIVE_STOCK,
    remark: 'เคลียร์สต๊อกสินค้า',
  },
  unpack: { historyType: 'stock:negative_unpack', title: 'แกะ/รวมจากหน่วยนับอื่น' },
} satisfies Record<string, { historyType: string; title: string; movement?: MovementType; remark?: string }>;
