/*
 * Reads one promotion by its id when the dialog starts, and derives from it the discount prices
 * for the unit that was passed in. The record signal is undefined while the answer is awaited and
 * false when there is no id or the service answers false; the prices follow from it and from the
 * item.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, signal, type OnInit } from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronBack } from 'ionicons/icons';
import type { PromotionOffer, PromotionTier } from '../../../contracts/rules';
import type { DocumentLine } from '../../core/documents';
import type { Promotion } from '../../core/records';
import { ModalService } from '../../platform/dialogs';
import { PromotionServices } from '../../services/promotions';
import { SharedListModule } from '../../widgets/shared';

addIcons({ chevronBack });

interface PromotedUnit {
  _id?: string;
  unit?: { name?: string } | null;
  prices?: (PromotionOffer & { customerType?: string })[];
}

type StoredPromotion = Promotion<PromotedUnit, PromotionTier[]>;

/** Shows what a promotion offers for one unit of a product. */
@Component({
  selector: 'sv-promotion-detail-modal',
  imports: [SharedListModule],
  templateUrl: './promotion-detail-modal.html',
  styles: `
    ::ng-deep ion-modal.promotion-detail-modal {
      --width: min(640px, calc(100% - 32px));
      --height: min(540px, calc(100% - 16px));
    }

    .sv-row > :first-child {
      flex: 1 0 auto;
    }

    .sv-row > :last-child {
      text-align: end;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
})
export class PromotionDetailModal implements OnInit {
  readonly item = input.required<DocumentLine>();
  readonly promotion = input.required<{ _id?: string }>();

  protected readonly modals = inject(ModalService);
  private readonly promotions = inject(PromotionServices);

  /** False when it can't be read. */
  protected readonly record = signal<StoredPromotion | false | undefined>(undefined);
  protected readonly prices = computed(() => {
    const record = this.record();
    // Awaited, unreadable and not a discount all give the same empty list, so only the record
    // itself tells these cases apart.
    if (!record || record.promotionType !== 'discount') return [];
    const { _id, unit } = this.item();
    // The id alone isn't enough, as the units of a product share it. Where neither side has a unit
    // name, undefined equals undefined and the entry matches.
    const entry = record.items?.find(entry => entry._id === _id && entry.unit?.name === unit?.name);
    // Only an explicit false leaves a price out; one without the field stays.
    return (entry?.prices ?? []).filter(({ selected }) => selected !== false);
  });

  /**
   * Required inputs can't be read in the constructor yet, hence this hook. It runs once, so a
   * later change of the promotion input isn't read.
   */
  ngOnInit(): void {
    const { _id } = this.promotion();
    if (_id) void this.promotions.getPromotion(_id).then(record => this.record.set(record as StoredPromotion | false));
    else this.record.set(false);
  }
}
