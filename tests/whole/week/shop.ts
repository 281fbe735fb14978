import type { PrintQueue, Server, Till } from '../../support';
import type { Books, Goods } from './books';

export const SHOP = 'บ้านยาสุขใจ';
export const TAX_ID = '0105559876543';
export const MARKET = 'สาขาตลาด';
export const SUPPLIER = 'สยามเภสัช';
/** She is allergic to amoxicillin. */
export const SOMPORN = 'สมพร วงศ์สุวรรณ';
export const WICHAI = 'วิชัย ใจดี';
export const CLINIC = 'คลินิกหมอมานะ';

export const STRIP: Goods = { name: 'Paracetamol', unit: 'แผง', barcode: '8850000003011', price: 15 };
export const BOX: Goods = { name: 'Paracetamol', unit: 'กล่อง', barcode: '8850000003028', price: 130 };
export const VITAMIN: Goods = { name: 'Vitamin C', unit: 'ขวด', barcode: '8850000003035', price: 107 };
export const FORMULA: Goods = {
  name: 'Formula',
  unit: 'กระป๋อง',
  barcode: '8850000003042',
  price: 250,
  isFreeOfVat: true,
};
export const AMOXICILLIN: Goods = {
  ...{ name: 'Amoxicillin', unit: 'แผง', barcode: '8850000003059', price: 45.5 },
  registers: [9, 11],
};
export const PREDNISOLONE: Goods = {
  ...{ name: 'Prednisolone', unit: 'ซอง', barcode: '8850000003066', price: 60 },
  registers: [9, 10, 12, 13],
};

export const GOODS = [STRIP, BOX, VITAMIN, FORMULA, AMOXICILLIN, PREDNISOLONE];
export const PRODUCTS = [...new Set(GOODS.map(({ name }) => name))];

export interface Branch {
  books: Books;
  /** The cash as the tills have had it put in and taken out. */
  drawer: number;
  /** On the network: each of its tills prints on it. */
  printer?: PrintQueue;
}

/** What the chapters hand on to one another. */
export interface Shop extends Branch {
  server: Server;
  front: Till;
  back: Till;
}

/** The amount in a text such as "฿1,230.50"; 0 for "-". */
export const amountIn = (text: string): number => Number(/-?\d[\d,]*(\.\d+)?/.exec(text)?.[0].replaceAll(',', '') ?? 0);
