/*
 * Turns the state of a sale into messages for the customer display and sends them over the desktop
 * host's channel. The whole sale is sent by showReceipt, single changes by showLine, and both
 * build on the same small senders, which end in sendData. In the other direction, cartRequests
 * emits when the display asks for the sale. Without a host channel nothing is sent and no request
 * arrives.
 */
import { Injectable, inject } from '@angular/core';
import { Observable } from 'rxjs';
import type { RelayMessage } from '../../../contracts/channels';
import { amountOrNull, toNumber, type Party } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import type { DocumentLine, Receipt } from '../../core/documents';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { DesktopBridge } from '../../platform/host';
import type { CustomerDisplayMessage } from '../customer-display';

export interface PromptPayAccount {
  qrName?: string;
  refQRCode?: string;
  qrCode?: string;
  rawQRCode?: string;
}

/**
 * The placeholder counts as no picture, so its address isn't sent as if it were one.
 */
const loaded = (picture: string | undefined) => (picture && picture !== PLACEHOLDER_PICTURE ? picture : undefined);

/**
 * Tells the customer display what is on the counter. It names every field that it sends: costs, notes and allergies
 * never leave this window. While the display is closed the host drops the messages.
 */
@Injectable({ providedIn: 'root' })
export class CustomerDisplayBridge {
  static readonly SUBWINDOW_NAME = 'ipc-customer_display-request';

  private readonly channel = inject(DesktopBridge).hostChannel;

  /** A display that has just opened asks for the whole sale. */
  readonly cartRequests = new Observable<void>(observer => {
    // The channel carries other actions as well; only a request for the cart gets through. Each
    // subscription has its own listener, and keeping it in a constant lets the teardown remove
    // exactly that one.
    const listener = (_: unknown, { action }: RelayMessage) => action === 'cart' && observer.next();
    this.channel?.on('ipc-main_app-request', listener);
    return () => this.channel?.off('ipc-main_app-request', listener);
  });

  showReceipt(receipt: Receipt): void {
    const { name, branchName } = receipt.branch ?? {};
    this.sendData({ module: 'shop', action: 'update', data: { name, branchName } });
    // The display is emptied before the lines are added; otherwise those of the receipt shown
    // before would remain among them.
    this.removeItems();
    for (const line of receipt.items) this.addOrUpdateItem(line);
    this.updateReceipt(receipt);
    this.setCustomer(receipt.to);
  }

  showLine(receipt: Receipt, line: DocumentLine): void {
    this.addOrUpdateItem(line);
    this.updateReceipt(receipt);
  }

  showNothing(): void {
    this.removeItems();
    this.updateReceipt({ grandTotal: 0 });
    this.setCustomer();
  }

  addOrUpdateItem(line: DocumentLine, quantity = toNumber(line.quantity)): void {
    // Id and unit name together identify a row, so a box and a strip of one product are separate
    // rows.
    const key = { _id: line._id ?? '', unit: { name: line.unit?.name } };
    // Zero takes the row away. A negative quantity sends nothing, so the display keeps what it
    // showed.
    if (quantity === 0) return this.sendData({ module: 'item', action: 'remove', data: key });
    if (quantity < 0) return;
    const data = {
      ...key,
      displayName: line.displayName,
      discountPrice: line.discountPrice,
      pricePerUnit: amountOrNull(line.pricePerUnit) ?? 0,
      subtotal: amountOrNull(line.subtotal) ?? 0,
      quantity,
      thumbnail: loaded(PictureCache.ProductPictures[key._id]),
    };
    this.sendData({ module: 'item', action: 'add', data });
  }

  removeItems(): void {
    // Without data the message means all rows, whereas addOrUpdateItem names the one to remove.
    this.sendData({ module: 'item', action: 'remove' });
  }

  updateReceipt({ grandTotal }: Pick<Receipt, 'grandTotal'>): void {
    this.sendData({ module: 'receipt', action: 'update', data: { grandTotal: amountOrNull(grandTotal) ?? 0 } });
  }

  setCustomer({ _id, name }: Party = {}): void {
    // A party without an id is treated as no customer, even if it has a name.
    if (!_id) return this.sendData({ module: 'customer', action: 'remove' });
    const avatar = loaded(PictureCache.ContactAvatars[_id]);
    this.sendData({ module: 'customer', action: 'update', data: { _id, name, avatar } });
  }

  presentQRCodeModal(branch: PromptPayAccount, options: { amount?: number; autoAmount?: boolean }): void {
    const { qrName, refQRCode, qrCode, rawQRCode } = branch;
    // With neither form of the code there is nothing to scan, so no dialog is presented.
    if (!qrCode && !rawQRCode) return;
    const payment = { autoAmount: options.autoAmount === true, amount: amountOrNull(options.amount) ?? 0 };
    this.sendData({ module: 'pay', action: 'present', data: { qrName, refQRCode, qrCode, rawQRCode, ...payment } });
  }

  dismissQRCodeModal(): void {
    this.sendData({ module: 'pay', action: 'dismiss' });
  }

  presentThankyouModal({ change, cash }: Pick<Receipt, 'change' | 'cash'>, message?: string): void {
    this.sendData({ module: 'thankyou', action: 'present', data: { change, cash, message } });
  }

  dismissThankyouModal(): void {
    this.sendData({ module: 'thankyou', action: 'dismiss' });
  }

  private sendData(message: CustomerDisplayMessage): void {
    // The target window is added last, so that a message can't override it.
    this.channel?.send(CustomerDisplayBridge.SUBWINDOW_NAME, { ...message, subWindow: 'customer_display' });
  }
}
