import { Injectable, NgModule, inject } from '@angular/core';

export interface LeavePageAlert {
  header: string;
  message: string;
  cssClass: string;
  buttons: { text: string; role?: 'cancel'; handler: () => void }[];
}

/** What the guard needs of the application. The platform provides it. */
export abstract class LeavePageHost {
  /** Every page may be left without a question. */
  abstract readonly forceDeactivate: boolean;
  /**
   * Resolves as soon as the alert is on the screen; with false when it wasn't shown, for another was open. A way
   * out other than the buttons counts as the one with the role "cancel".
   */
  abstract present(alert: LeavePageAlert): Promise<boolean>;
}

/** A page with something to lose: true when it may be left as it is. */
export interface GuardedPage {
  canDeactivate?(): unknown;
}

/** Asks before a page with unsaved changes is left. */
@Injectable({ providedIn: 'root' })
export class LeavePageGuard {
  private readonly host = inject(LeavePageHost);
  private isOpening = false;

  canDeactivate(page?: GuardedPage | null, ..._route: unknown[]): boolean | Promise<boolean> {
    if (this.host.forceDeactivate || !page?.canDeactivate || page.canDeactivate()) return true;
    return this.confirm();
  }

  confirm(): Promise<boolean> {
    if (this.isOpening) return Promise.resolve(false);
    this.isOpening = true;
    return new Promise((resolve, reject) => {
      const answer = (leaves: boolean) => () => {
        this.isOpening = false;
        resolve(leaves);
      };
      this.host
        .present({
          header: 'warning',
          message: 'เนื่องจากแบบฟอร์มมีการแก้ไขข้อมูลบางส่วน และคุณไม่ต้องการบันทึกข้อมูลของแบบฟอร์มนี้ใช่หรือไม่?',
          cssClass: 'alert-warning',
          buttons: [
            { text: 'ยืนยันที่จะไม่บันทึก', handler: answer(true) },
            { text: 'close', role: 'cancel', handler: answer(false) },
          ],
        })
        .then(isShown => {
          this.isOpening = false;
          // Nobody will press a button of an alert that wasn't shown: the page stays.
          if (!isShown) resolve(false);
        })
        .catch((error: unknown) => {
          this.isOpening = false;
          reject(error);
        });
    });
  }
}

/** For the route tables that use the guard; the guard itself is one for the whole window. */
@NgModule({})
export class LeavePageGuardModule {}
