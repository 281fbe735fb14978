import { AppLanguage } from '../../core/attachments';

/**
 * Failures that the sign-in dialogs have no text of their own for; they show the error's message as it is.
 * "auth/not-available": the way of signing in needs a service that this program does not have.
 */
const MESSAGES: Record<string, { 'th-TH': string; 'en-US': string }> = {
  'auth/not-available': {
    'th-TH': 'ยังไม่เปิดให้เข้าสู่ระบบด้วยวิธีนี้ โปรดใช้อีเมลและรหัสผ่าน',
    'en-US': 'This way of signing in is not available. Please use an email address and a password',
  },
  'auth/operation-not-allowed': {
    'th-TH': 'ไม่สามารถส่งอีเมลตั้งรหัสผ่านใหม่ได้ เนื่องจากเซิร์ฟเวอร์ยังไม่ได้ตั้งค่าระบบอีเมล',
    'en-US': 'Password reset is not available: the server has no mail server to send it with',
  },
  'auth/weak-password': {
    'th-TH': 'รหัสผ่านต้องมีอย่างน้อย 6 ตัวอักษร',
    'en-US': 'The password must have at least 6 characters',
  },
  unavailable: {
    'th-TH': 'ไม่สามารถเชื่อมต่อกับเซิร์ฟเวอร์ได้ โปรดตรวจสอบการเชื่อมต่ออินเทอร์เน็ต',
    'en-US': 'The server cannot be reached. Please check the internet connection',
  },
};

export class AuthError extends Error {
  constructor(
    readonly code: string,
    message = '',
    readonly status?: number,
  ) {
    super(MESSAGES[code]?.[AppLanguage.AppLanguageCode] ?? message);
    this.name = 'AuthError';
  }
}

/** The same failure, with its code, in the words of the user's language where there are any. */
export function inWords(error: unknown): unknown {
  const { code = '', message, status } = error as { code?: string; message?: string; status?: number };
  return code in MESSAGES ? new AuthError(code, message, status) : error;
}
