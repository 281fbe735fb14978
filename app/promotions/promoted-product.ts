/*
 * Draws one product in a row or table cell, with its details projected in by the caller. It looks
 * its picture up by the product's id in a `LinePictures` provided further up, and starts no
 * loading itself.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { SafePipe } from '../core/ui';
import { LinePictures } from '../documents';

/** A product's picture and name, over the quiet details that it is given. Its page loads the pictures. */
@Component({
  selector: 'sv-promoted-product',
  imports: [SafePipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (picture(); as picture) {
      <img class="sv-thumbnail" alt="" [src]="picture | safePipe" />
    }
    <span class="sv-lines">
      <span>{{ product().displayName || '-' }}</span>
      <span class="sv-quiet"><ng-content /></span>
    </span>
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      align-items: center;
      gap: 8px;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    /* In a table the cells beside it stand on the line of the name, not at the foot of the picture. */
    .sv-lines {
      align-self: baseline;
    }

    img {
      width: var(--sv-touch);
      height: var(--sv-touch);
    }
  `,
})
export class PromotedProduct {
  /**
   * Only the id and the name are asked for, so a stored unit fits as it is.
   */
  readonly product = input.required<{ _id: string; displayName: string }>();

  private readonly pictures = inject(LinePictures);
  /**
   * Without an address for this id the result is undefined, and the template leaves the image out.
   */
  protected readonly picture = computed(() => this.pictures.addresses()[this.product()._id]);
}
