import type { Page } from 'puppeteer-core';

/** What a person at the counter does in the first windows, in Thai. */
export class Counter {
  constructor(readonly page: Page) {}

  /** Presses what bears this text and can be seen. */
  async press(text: string): Promise<void> {
    const control = await this.page.waitForFunction(
      text => {
        const controls = [...document.querySelectorAll<HTMLElement>('ion-button, button')];
        const shown = controls.filter(({ textContent, offsetParent }) => offsetParent && textContent.includes(text));
        return shown.find(({ textContent }) => textContent.trim() === text) ?? shown[0];
      },
      {},
      text,
    );
    await this.page.evaluate(control => (control as HTMLElement).click(), control);
  }

  async fill(fields: Record<string, string>): Promise<void> {
    for (const [selector, text] of Object.entries(fields)) {
      const field = await this.page.waitForSelector(selector, { visible: true });
      await field!.evaluate(field => (field as HTMLInputElement).select());
      await field!.type(text);
    }
  }

  async register(email: string, password: string): Promise<void> {
    await this.press('สมัครสมาชิกฟรี');
    const [first, second] = ['password', 'passwordConfirmation'].map(name => `sv-join-modal [formcontrolname=${name}]`);
    await this.fill({ 'sv-join-modal [type=email]': email, [first!]: password, [second!]: password });
    await this.page.keyboard.press('Enter');
    await this.sees('สมัครสมาชิกสำเร็จ');
    await this.page.waitForSelector('sv-join-modal', { hidden: true });
  }

  async signIn(email: string, password: string): Promise<void> {
    await this.fill({ 'sv-auth-modal [type=email]': email, 'sv-auth-modal [type=password]': password });
    await this.page.keyboard.press('Enter');
  }

  /** Types the four digits once the boxes are ready for them. */
  async enterPin(pin: string, title: string): Promise<void> {
    await this.page.waitForFunction(
      title => {
        const entry = document.querySelector('sv-pin-component');
        return entry?.textContent.includes(title) && entry.contains(document.activeElement);
      },
      {},
      title,
    );
    await this.page.keyboard.type(pin);
  }

  /** A shop without a PIN yet: the owner, the branch, a PIN and the same again. */
  async beginAsOwner(pin: string): Promise<void> {
    await this.pick('เจ้าของร้าน', 'ร้านค้า');
    await this.enterPin(pin, 'ตั้งรหัส PIN');
    await this.enterPin(pin, 'ระบุรหัส PIN');
    await this.reaches('/pos');
  }

  async pick(user: string, branch: string): Promise<void> {
    await this.press(user);
    await this.press(branch);
  }

  /** The busy sign is gone and the window takes clicks again. */
  async isFree(): Promise<void> {
    await this.page.waitForFunction(() => !document.querySelector('sv-root > .spinner, sv-preloader .cover'));
  }

  async sees(text: string): Promise<void> {
    await this.page.waitForFunction(text => document.body.innerText.includes(text), {}, text);
  }

  async reaches(route: string): Promise<void> {
    await this.page.waitForFunction(route => location.hash === `#${route}`, {}, route);
  }
}
