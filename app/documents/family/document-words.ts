/*
 * Builds the Thai messages and questions about storing and deleting documents from the noun of
 * their kind.
 */
import type { DocumentDescription, DocumentNews } from './document-description';

export interface Question {
  message: string;
  submit: string;
}

export function newsWords(news: DocumentNews, noun: string, documentNo?: string): string {
  if (news === 'created') return `ดำเนินการเพิ่ม${noun}สำเร็จ`;
  // Quotes and spaces belong to the number and are left out with it, so the sentence closes up.
  if (news === 'updated') return `แก้ไขข้อมูล${noun}${documentNo ? ` "${documentNo}" ` : ''}สำเร็จ`;
  return `ยกเลิก${noun}${documentNo ? ` ${documentNo} ` : ''}สำเร็จ`;
}

export function noLinesQuestion({ noun, noLines, alwaysAsksToAdd }: DocumentDescription, isStored: boolean): Question {
  // Says edit for a stored document and add otherwise; alwaysAsksToAdd forces add for stored ones
  // too. The verb serves both the question and its button.
  const submit = (isStored && !alwaysAsksToAdd ? 'แก้ไข' : 'เพิ่ม') + noun;
  return { message: `${noLines} ยืนยันการ${submit} ใช่หรือไม่?`, submit };
}

export const deleteQuestion = (noun: string, documentNo = ''): Question => ({
  message: `ยืนยันการยกเลิก${noun} ${documentNo} ใช่หรือไม่?`,
  submit: `ยกเลิก${noun}`,
});
