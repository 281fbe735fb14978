/** The host's own texts. They must be at hand even when the pages no longer answer. */
export type LangCode = 'th-TH' | 'en-US';

/**
 * MainApp falls back to this whenever the stored language is not 'en-US', so a first run with
 * nothing stored speaks Thai.
 */
export const DEFAULT_LANG_CODE: LangCode = 'th-TH';

/**
 * Each entry is a pair with Thai first and English second; t() picks by position, so a swapped
 * pair shows the wrong language. Placeholders such as {{dropped}} are still in the text that t()
 * returns, and its caller has to fill them in. With `satisfies` the pairs are checked while the
 * exact keys stay known to TextKey.
 */
const TEXTS = {
  closing_title: ['ซาวันโต', 'Savanto'],
  closing_line1: ['โปรดรอสักครู่ โปรแกรมกำลังบันทึกข้อมูล', 'Please wait, the program is saving your data'],
  closing_line2: ['กรุณาอย่าปิดเครื่องหรือดึงปลั๊กในระหว่างนี้', 'Please do not turn off or unplug the computer'],
  closing_hint: ['กดปุ่มปิดหน้าต่างนี้ หากต้องการบังคับปิดโปรแกรม', "Click this window's close button to force quit"],
  force_quit_title: ['แจ้งเตือน', 'Warning'],
  force_quit_message: [
    'โปรแกรมกำลังบันทึกข้อมูล การปิดโปรแกรมตอนนี้อาจทำให้ข้อมูลเสียหายหรือสูญหาย',
    'The program is still saving data. Closing now may damage or lose data.',
  ],
  force_quit_detail: ['แน่ใจหรือไม่ว่าต้องการปิดโปรแกรมทันที?', 'Are you sure you want to close the program immediately?'],
  force_quit_button_quit: ['ปิดโปรแกรม', 'Close program'],
  force_quit_button_wait: ['รอต่อ', 'Wait'],
  confirm_close_title: ['แจ้งเตือน', 'Notice'],
  confirm_close_message: ['คุณต้องปิดแอพฯซาวันโตเพื่อเลิกใช้งาน ใช่หรือไม่?', 'Do you want to close Savanto?'],
  confirm_close_button_quit: ['ปิดแอพฯ ซาวันโต', 'Close Savanto'],
  confirm_close_button_wait: ['ใช้งานต่อ', 'Continue using'],
  print_title: ['พิมพ์', 'Print'],
  print_message: ['เลือกเครื่องพิมพ์', 'Choose a printer'],
  print_button_cancel: ['ยกเลิก', 'Cancel'],
  update_dropped_title: ['อัพเดทระบบ', 'System Update'],
  update_dropped_message: [
    'เวอร์ชัน {{dropped}} เปิดใช้งานไม่สำเร็จ โปรแกรมจึงกลับมาใช้เวอร์ชัน {{version}} ตามเดิม',
    'Version {{dropped}} could not start. The program has gone back to version {{version}}.',
  ],
  update_dropped_button: ['ตกลง', 'OK'],
  not_answering_message: ['โปรแกรมไม่ตอบสนอง', 'The program is not responding.'],
} satisfies Record<string, [th: string, en: string]>;

export type TextKey = keyof typeof TEXTS;

/**
 * Only the exact code 'en-US' selects English. Any other string reads index 0: t('en-GB',
 * 'print_button_cancel') gives the Thai word.
 */
export function t(language: string, key: TextKey): string {
  return TEXTS[key][language === 'en-US' ? 1 : 0];
}
