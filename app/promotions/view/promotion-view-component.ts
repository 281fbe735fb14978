/*
 * Shows the promotion that the route names and leads on to its edit form. The record arrives
 * through the signal routed.record(); the edit address and the loading of the product pictures
 * both derive from it, so they follow when another record is loaded.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { CustomerTypeTextPipe } from '../../core/ui';
import { LinePictures } from '../../documents';
import { I18nService } from '../../platform/texts';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RecordFacts } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { PromotedProduct } from '../promoted-product';
import { KIND_WORDS, isKind } from '../promotion-kinds';
import { routedPromotion } from '../routed-promotion';
import { PromotionItemsComponent } from './promotion-items-component';

/** One promotion: its days, who recorded it, its conditions and its products. */
@Component({
  selector: 'sv-promotion-view-component',
  imports: [SharedCommonModule, PageBar, RecordFacts, LoadState, PromotedProduct, PromotionItemsComponent],
  providers: [LinePictures],
  templateUrl: './promotion-view-component.html',
  styleUrl: './promotion-view-component.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PromotionViewComponent {
  protected readonly routed = routedPromotion();
  /** None for a promotion that is over. */
  protected readonly editAddress = computed(() => {
    // The empty object stands in until a record is there. The address is '' whenever isKind
    // rejects the type, so KIND_WORDS is indexed only with a type that isKind accepts.
    const { _id, status, promotionType } = this.routed.record() ?? {};
    return status !== 'completed' && isKind(promotionType) ? `/promotion/${KIND_WORDS[promotionType]}/edit/${_id}` : '';
  });

  private readonly i18n = inject(I18nService);
  private readonly router = inject(Router);

  constructor() {
    const pictures = inject(LinePictures);
    effect(() => {
      const { items, secondaryItems } = this.routed.record() ?? {};
      // Only the record may trigger this effect. Without untracked, any signal that load reads
      // before its first await would become a dependency too and could run the effect again.
      untracked(() => void pictures.load([...(items ?? []), ...(secondaryItems ?? [])]));
    });
  }

  protected typeNames(types: readonly string[]): string {
    return types.map(type => this.i18n.text(new CustomerTypeTextPipe().transform(type))).join(', ');
  }

  protected editPromotion(): void {
    // replaceUrl puts the form in this page's place in the browser history, so going back doesn't
    // lead here.
    void this.router.navigateByUrl(this.editAddress(), { replaceUrl: true });
  }
}
