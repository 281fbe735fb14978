/*
 * Turns a product into rows of label and value, in two groups that are computed again when the
 * item or the categories change. The first group is shown for every product, with one row that
 * differs for cost goods; the second is left out for these. Optional fields are handed to the rows
 * as they are, so a value may be undefined.
 */
import { formatNumber } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { getReportName, toNumber } from '../../../contracts/rules';
import type { PosItem } from '../../core/documents';
import type { Category } from '../../core/records';
import { I18nService } from '../../platform/texts';
import { COST_GOODS } from '../form/product-values';
import { RecordFacts, type Fact } from '../../widgets/page-parts';
import { ItemTypeTextPipe } from './item-type-text-pipe';

/**
 * Holds just the exceptions: a missing or unlisted VAT type falls back on the text for vat7.
 */
const VAT: Record<string, string> = { non_vat: 'inventory.item_form.non_vat', vat0: 'inventory.item_form.vat0' };

/** What has been entered about a product, to be read. */
@Component({
  selector: 'sv-item-information',
  imports: [RecordFacts],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: '../shared/tab.css',
  template: `
    <sv-record-facts [facts]="general()" />
    @if (!isCostGoods()) {
      <sv-record-facts [facts]="medicine()" />
    }
  `,
})
export class ItemInformation {
  readonly item = input.required<PosItem>();
  readonly categories = input<readonly Category[]>([]);

  private readonly i18n = inject(I18nService);

  protected readonly isCostGoods = computed(() => this.item().itemType === COST_GOODS);

  protected readonly general = computed((): Fact[] => {
    const item = this.item();
    // The name is taken from the list by id. While the list doesn't have the category the row has
    // no value; a category found without a name reads UNKNOWN.
    const category = this.categories().find(({ _id }) => _id === item.category?._id);
    // The field may hold one number or a list: 30 gives "30", [30, 60] gives "30, 60", and 0 or
    // nothing gives an empty text, for which the row below skips the translation.
    const days = [item.noticeExpireBeforeDays || []].flat().join(', ');
    // A product without a type reads as medicine. The pipe needs nothing injected, so it can be
    // made with new. The cost shows up to four decimals and no needless zeros: 12.5 stays "12.5"
    // and 1234.56789 becomes "1,234.5679".
    return [
      fact('item_type', this.i18n.text(new ItemTypeTextPipe().transform(item.itemType || 'medicine'))),
      fact('category', category && (category.name || 'UNKNOWN')),
      fact('display_name', item.displayName),
      fact('common_name', item.commonName),
      fact('short_name', item.shortName),
      item.status === 'private'
        ? fact('status', this.i18n.text('inventory.item_information.private_status'), 'sv-tag sv-tag-warn')
        : fact('status', this.i18n.text('inventory.item_information.public_status'), 'sv-tag sv-tag-good'),
      this.isCostGoods()
        ? fact('cost_goods', formatNumber(toNumber(item.costPerUnit), 'en-US', '1.0-4'))
        : fact(
            'notice_expire_before_days',
            days && this.i18n.text('inventory.item_information.before_days', { value: days }),
          ),
      fact('vat', this.i18n.text(VAT[item.vatType ?? ''] ?? 'inventory.item_form.vat7')),
    ];
  });

  /**
   * Lists are joined into one text; a missing list, or missing remarks, gives undefined instead of
   * failing.
   */
  protected readonly medicine = computed((): Fact[] => {
    const item = this.item();
    return [
      fact('treatment_classes', item.treatmentClasses?.join(', ')),
      fact('report', item.reports?.map(getReportName).join(', ')),
      fact('content.dosage_unit_name', item.dosageUnitName),
      fact('content.how', item.takeDescription1),
      fact('content.dosage', item.takeDescription2),
      fact('content.guidance', item.remarks?.customer),
      fact('content.properties', item.remarks?.remark),
      fact('content.remark_seller', item.remarks?.seller),
      fact('content.remark_distributor', item.remarks?.distributor),
    ];
  });
}

/**
 * Can stand below the class because the computed values call it only after the module has been
 * evaluated. The name completes a translation key: vat becomes inventory.item_information.vat.
 */
const fact = (name: string, value: Fact['value'], tag?: string): Fact => ({
  label: `inventory.item_information.${name}`,
  value,
  tag,
});
