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

/** The words for a refused sign-in; `texts` is the group `auth.invalid_form`. */
export function signInErrorText(error: SignInError | undefined, texts: TextGroup, language: LanguageCode): string {
  const key = TEXT_KEYS[error?.code ?? ''];
  if (key) return textOf(texts, key);
  if (isUnreachable(error)) return UNREACHABLE[language];
  // Other refusals say it in the server's own words.
  return (error?.code?.startsWith('auth/') && error.message) || textOf(texts, 'something');
}

function isUnreachable(error: SignInError | undefined): boolean {
  return error?.code === 'auth/network-request-failed' || error?.status === 0 || Number(error?.status) >= 500;
}
