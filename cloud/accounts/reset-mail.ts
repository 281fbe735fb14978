import { createTransport } from 'nodemailer';
import { Refusal } from '../refusal';
import type { SendReset } from './accounts';

export interface MailOptions {
  /** Such as smtps://user:password@mail.example.com. */
  server: string;
  from: string;
}

/** Where the mail points to: the page that asks for the new password. */
export const RESET_PATH = '/accounts/new-password';

export function resetMail({ server, from }: MailOptions, publicAddress: () => string): SendReset {
  const transport = createTransport(server);
  return async (email, code) => {
    const address = `${publicAddress()}${RESET_PATH}?code=${code}`;
    const text = [
      'มีการขอตั้งรหัสผ่านใหม่สำหรับบัญชี Savanto ของคุณ เปิดลิงก์นี้ภายใน 1 ชั่วโมงเพื่อตั้งรหัสผ่าน:',
      address,
      'หากคุณไม่ได้เป็นผู้ขอ ไม่ต้องทำอะไร รหัสผ่านเดิมยังใช้ได้',
      '',
      'A new password was asked for your Savanto account. Open the address above within 1 hour to choose it.',
      'If it was not you, there is nothing to do: your password stays.',
    ].join('\n');
    try {
      await transport.sendMail({ from, to: email, subject: 'Savanto: ตั้งรหัสผ่านใหม่ / New password', text });
    } catch (error) {
      console.error('The password-reset mail could not be sent:', error instanceof Error ? error.message : error);
      throw new Refusal(502, 'auth/mail-not-sent', 'The mail could not be sent. Please try again later.');
    }
  };
}

export function resetPage(code: string, notice = ''): string {
  return page(`
    ${notice && `<p role="alert">${escaped(notice)}</p>`}
    <form method="post" action="${RESET_PATH}">
      <input type="hidden" name="code" value="${escaped(code)}">
      <label>รหัสผ่านใหม่ / New password
        <input type="password" name="password" minlength="6" maxlength="32" autocomplete="new-password" required autofocus>
      </label>
      <button>บันทึก / Save</button>
    </form>`);
}

export const resetDonePage = (): string =>
  page('<p>ตั้งรหัสผ่านใหม่แล้ว เข้าสู่ระบบในโปรแกรมได้เลย<br>The new password is set. You can sign in now.</p>');

const page = (content: string): string => `<!doctype html>
<html lang="th">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    <title>Savanto</title>
    <style>
      body { font: 1rem/1.6 sans-serif; max-width: 24rem; margin: 4rem auto; padding: 0 1rem; }
      input, button { font: inherit; display: block; width: 100%; box-sizing: border-box; margin: .5rem 0 1rem; padding: .5rem; }
    </style>
  </head>
  <body>
    <h1>Savanto</h1>${content}
  </body>
</html>
`;

const escaped = (text: string): string =>
  text.replace(/[&<>"']/g, character => `&#${String(character.charCodeAt(0))};`);
