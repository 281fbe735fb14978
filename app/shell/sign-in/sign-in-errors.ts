import type { LanguageCode, TextGroup } from '../../platform/texts';
import { textOf } from '../../platform/texts';

/** What a refused sign-in carries; `phoneNumber` and `credential` only when the credential belongs to another account. */
export interface SignInError {
  code?: string;
  message?: string;
  status?: number;
  phoneNumber?: string;
  credential?: unknown;
}

export const CREDENTIAL_IN_USE = 'auth/credential-already-in-use';

const TEXT_KEYS: Record<string, string> = {
  'auth/invalid-verification-code': 'verification_code',
  'auth/account-exists-with-different-credential': 'account_exists_with_different_credential',
  'auth/wrong-password': 'wrong_password',
  'auth/email-already-in-use': 'email_already_in_use',
  'auth/user-not-found': 'user_not_found',
  'auth/invalid-email': 'invalid_email',
  'auth/too-many-requests': 'too_many_requests',
};

const UNREACHABLE = {
  'th-TH': 'ติดต่อเซิร์ฟเวอร์ไม่ได้ โปรดตรวจสอบอินเทอร์เน็ต แล้วลองใหม่อีกครั้ง',
  'en-US': "The server can't be reached. Please check the internet connection and try again",
};

const MAIL_NOT_SENT = {
  'th-TH': 'ส่งอีเมลไม่สำเร็จ โปรดลองใหม่ภายหลัง',
  'en-US': 'The email could not be sent. Please try again later',
};

/** The words for a refused sign-in; `texts` is the group `auth.invalid_form`. */
export function signInErrorText(error: SignInError | undefined, texts: TextGroup, language: LanguageCode): string {
  const { code = '', message, status } = error ?? {};
  const key = TEXT_KEYS[code];
  if (key) return textOf(texts, key);
  if (code === 'auth/mail-not-sent') return MAIL_NOT_SENT[language];
  if (code === 'auth/network-request-failed') return UNREACHABLE[language];
  // Other refusals have the server's own words. A server that gives a reason was reached, whatever the status.
  if (code.startsWith('auth/') && message) return message;
  return status === 0 || Number(status) >= 500 ? UNREACHABLE[language] : textOf(texts, 'something');
}
