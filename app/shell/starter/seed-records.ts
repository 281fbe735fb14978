import type { NewDocument } from '../../../contracts/database';

export type SeedRecord = NewDocument & { _id: string };

export interface SeedCategory extends SeedRecord {
  name: string;
  description: string;
}

const CATEGORIES = [
  ['ยาสามัญประจำบ้าน', 'HOUSEHOLD'],
  ['ยาบรรจุเสร็จ', 'NONPRESCRIPTION'],
  ['ยาอันตราย', 'PRESCRIPTION'],
  ['ยาควบคุมพิเศษ', 'RESTRICT'],
  ['วิตามิน / อาหารเสริม / อาหารทางการแพทย์', 'SUPPLEMENTS'],
  ['สมุนไพร / แผนโบราณ', 'HERBAL'],
  ['เวชภัณฑ์ / เครื่องมือแพทย์', 'MEDICAL SUPPLIES / EQUIPMENT'],
  ['เครื่องสำอาง / ผลิตภัณฑ์บำรุงผิว', 'COSMETICS'],
  ['เบ็ดเตล็ด อื่นๆ', 'OTHER'],
  ['ยาใช้ภายนอก', 'DRUG FOR EXTERNAL USE'],
  ['ยาใช้เฉพาะที่', 'TOPICAL MEDICATION'],
  ['ยาใช้ภายใน', ''],
  ['ยาแผนปัจจุบัน', ''],
  ['ยาแผนโบราณ', ''],
  ['ยาฉีด', ''],
  ['วัตถุอันตราย', ''],
] as const;

/** The categories of a new shop: an id is the name with its blanks and slashes as "_". */
export const SeedCategories = CATEGORIES.map(([name, description]) => ({
  _id: `categories:${name.replace(/[ /]+/g, '_')}`,
  name,
  description,
}));

export function categoryRecords(now: string): SeedCategory[] {
  return SeedCategories.map(category => ({ ...category, ...stamps(now), type: 'category' }));
}

/** The owner and the main branch, with fixed ids: two computers that start at once make the same records. */
export function newShopContacts(now: string): SeedRecord[] {
  const common = { ...stamps(now), type: 'contact', avatar: null };
  return [
    { _id: 'contacts:owner', contactType: 'user', role: 'leader', name: 'เจ้าของร้าน', ...common },
    {
      _id: 'contacts:profile',
      contactType: 'branch',
      name: 'ร้านค้า',
      ...common,
      displayPricePerUnit: true,
      displayCostPerUnit: true,
    },
  ];
}

const stamps = (now: string) => ({
  $createdAt: now,
  $updatedAt: now,
  $syncedAt: null,
  $deletedAt: null,
  _deleted: false,
});
