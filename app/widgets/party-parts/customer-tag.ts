/*
 * Shows a customer's type as a tag. An unset or empty type and the walk-in type draw nothing;
 * another one passes through customerTypeText, whose result is then translated.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WALK_IN } from '../../core/records';
import { CustomerTypeTextPipe } from '../../core/ui';

/** The customer's type beside his name; a walk-in customer has none worth telling. */
@Component({
  selector: 'sv-customer-tag',
  imports: [CustomerTypeTextPipe, TranslatePipe],
  template: `
    @let shown = type();
    @if (shown && shown !== walkIn) {
      <span class="sv-tag sv-tag-info">{{ shown | customerTypeText | translate }}</span>
    }
  `,
  styles: ':host { display: contents }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerTag {
  readonly type = input<string>();
  /**
   * A template reaches only members of its class, not imported constants.
   */
  protected readonly walkIn = WALK_IN;
}
