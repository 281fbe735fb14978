import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ScannerService } from '../../platform/scanner';
import { FigureField } from './figure-field';
import type { Offer } from './offer';

/** A price or a percentage. Tab goes down the prices of all products, and then down their percentages. */
@Component({
  selector: 'sv-offer-fields',
  imports: [TranslatePipe, FigureField],
  template: `
    <sv-figure-field
      name="discountedPrice"
      suffix="฿"
      [label]="label()"
      [figure]="offer().price"
      [disabled]="disabled()"
      [tabOrder]="position() + 1"
      (typed)="offer().typePrice($event)"
    />
    <span class="sv-note">{{ 'promotion.discount.form.or_text' | translate }}</span>
    <sv-figure-field
      name="discountedPercentage"
      suffix="%"
      [label]="label()"
      [figure]="offer().percentage"
      [disabled]="disabled()"
      [tabOrder]="count() + position() + 1"
      (typed)="offer().typePercentage($event)"
    />
  `,
  styles: ':host { display: flex; flex: none; align-items: center; gap: 8px }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OfferFields {
  readonly offer = input.required<Offer>();
  readonly label = input.required<string>();
  readonly disabled = input(false);
  /** Of its product, among so many. */
  readonly position = input.required<number>();
  readonly count = input.required<number>();

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // A stray scan is taken out of its field, but the other one has followed it: 20 baht would come back as 20.001.
    const scans = inject(ScannerService).undoScans(() =>
      element.contains(document.activeElement) ? this.offer().remember() : undefined,
    );
    inject(DestroyRef).onDestroy(() => scans.unsubscribe());
  }
}
