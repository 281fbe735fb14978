import { Injectable, inject } from '@angular/core';
import { CacheStore } from '../../core/database';
import type { OpenReceiptList } from '../../core/documents';
import { fillModel, ItemUnit, UNIT_NAMES } from '../../core/records';
import { AlertServices } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { report } from '../shared';

const WARNING =
  'สินค้าที่อยู่ในตะกร้าหน้าร้าน POS จะยังไม่เปลี่ยนแปลงตามข้อมูลใหม่ที่กำลังแก้ไขอยู่ แต่หากต้องการเปลี่ยนแปลงตามข้อมูลที่พึ่งถูกแก้ไขใหม่ ต้องยกเลิกสินค้าออกจากตะกร้าก่อน แล้วดำเนินการเลือกสินค้านั้นใหม่อีกครั้ง';
const BANNER = 'พบสินค้าในตะกร้าบางรายการมีการเปลี่ยนแปลง โปรดตรวจสอบข้อมูลก่อนการจำหน่าย';

/** What the product pages ask of the sales that are being rung up. */
@Injectable({ providedIn: 'root' })
export class ItemServices {
  private readonly app = inject(AppServices);
  private readonly alerts = inject(AlertServices);

  /** Whether one of the user's open receipts at the branch holds the product, with its data from before. */
  async getItemInPOSSelectedItems(
    branchId: string,
    userId: string,
    product: { _id?: string },
    showWarning?: boolean,
  ): Promise<boolean> {
    const { list } = await this.getPOSReceipts(branchId, userId);
    const isOpen = list.some(({ items }) => items.some(({ _id }) => !!_id && _id === product._id));
    if (isOpen && showWarning === true) await this.alertFoundExistItemInPOS(product);
    return isOpen;
  }

  async getPOSReceipts(branchId: string, userId: string): Promise<Pick<OpenReceiptList, 'list'>> {
    try {
      const stored = await CacheStore.getCacheData<OpenReceiptList>(`pos:receipts:${branchId}:${userId}`);
      return { ...stored?.data, list: (stored?.data?.list ?? []).filter(Boolean) };
    } catch (error) {
      report('[159.001]', error);
      return { list: [] };
    }
  }

  /** The sale screen hears of it in any case, also when another alert is in the way of the warning. */
  async alertFoundExistItemInPOS(product: { _id?: string }): Promise<true> {
    let confirm: () => void;
    const confirmed = new Promise<void>(done => (confirm = done));
    const isShown = await this.alerts.present({
      header: 'warning',
      message: WARNING,
      cssClass: 'alert-danger',
      backdropDismiss: false,
      buttons: [{ text: 'ok', handler: () => confirm() }],
    });
    if (isShown) await confirmed;
    this.app.sharedObject = { existPOSItemId: product._id };
    this.app.notificationMessage = BANNER;
    return true;
  }

  async getUnits(_unused?: unknown): Promise<ItemUnit[]> {
    return UNIT_NAMES.map(unit => fillModel(new ItemUnit(), unit));
  }
}
