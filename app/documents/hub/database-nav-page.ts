/*
 * Draws a fixed grid of cards that lead to the stored records, the registers and the reports. The
 * cards are plain data, put together by three small helpers when the module loads and handed to
 * the card component unchanged. Making the page also names the current view on the app services
 * and resets the stores behind the item picker.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { AppServices } from '../../platform/host';
import { NavCardComponent, type NavCard } from '../../widgets/navigation-cards';
import { resetEverything } from './reset-everything';

/**
 * The path is relative: 'customer' leads to /database/customer.
 */
const records = (title: string, name: string, path: string): NavCard => ({ title, name, url: `/database/${path}` });
/**
 * One number makes both title and path: 9 gives ข.ย.9 and /database/report/report9, so a
 * register's route has to follow that pattern.
 */
const register = (form: number, name: string): NavCard => records(`ข.ย.${form}`, name, `report/report${form}`);
/**
 * Takes its url whole, from the root, because the reports lie outside /database.
 */
const report = (title: string, name: string, url: string, cssClass: string): NavCard => ({
  title,
  name,
  url,
  cssClass,
});

/**
 * Shared by all instances of the page, so it must not be changed in place.
 */
const ROWS: NavCard[][] = [
  [records('CUSTOMER', 'ลูกค้า', 'customer'), records('CONTACT', 'ผู้ติดต่อ', 'contact')],
  [
    records('QN', 'ใบเสนอราคา / Quotation', 'quotation'),
    records('DN', 'ใบส่งสินค้า / Delivery Note', 'delivery_note'),
    records('BN', 'ใบวางบิล / Billing Note', 'billing_note'),
    records('RT', 'ใบเสร็จรับเงิน / Receipt', 'receipt'),
  ],
  [
    records('PO', 'ใบสั่งซื้อสินค้า / Purchase Order', 'purchase_order'),
    records('GR', 'ใบรับสินค้า / Goods Receipt', 'goods_receipt'),
    records('RO', 'ใบคืนสินค้า / Purchase Return Order', 'purchase_return_order'),
  ],
  [
    register(9, 'บัญชีการซื้อยาทุกประเภท'),
    register(10, 'บัญชีการขายยาควบคุมพิเศษ'),
    register(11, 'บัญชีการขายยาอันตราย'),
    register(12, 'บัญชีการขายยาตามใบสั่งแพทย์'),
    register(13, 'บัญชีการขายยาส่งตามที่ อย. กำหนด'),
  ],
  [
    report('Sales Report', 'รายงานการขาย', '/sale_report/daily', 'sales-report'),
    report('Product Sales Report', 'รายงานการขายโดยสินค้า', '/product_report', 'product-report'),
    report('Goods Receipt Report', 'รายงานการรับสินค้า', '/goods_receipt_report/daily', 'goods-receipt-report'),
    report('Inventory Report', 'รายงานสต๊อกคงเหลือ', '/inventory_report/daily', 'inventory-report'),
    report('Sale Price Report', 'รายงานราคาขายสินค้า', '/sale_report/sale_price', 'sale-price-report'),
  ],
];

/** The way to people, documents, registers and reports. */
@Component({
  selector: 'sv-database-nav-page',
  imports: [NavCardComponent, TranslatePipe],
  host: { class: 'sv-page' },
  template: `
    <header class="sv-bar">
      <h1>{{ 'sidebar.database' | translate }}</h1>
    </header>
    <div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="rows" [longTitle]="16" /></div>
  `,
  styles: `
    :host {
      --sv-card-columns: 4;
      --sv-card-columns-narrow: 3;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DatabaseNavPage {
  protected readonly rows = ROWS;

  /**
   * Runs once for each instance made. The inject calls have to stay here or in field initialisers,
   * since Angular refuses them outside an injection context.
   */
  constructor() {
    inject(AppServices).view = 'database';
    resetEverything(inject(Store));
  }
}
