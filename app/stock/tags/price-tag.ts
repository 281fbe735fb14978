/*
 * Shows one price tag on the screen by handing the shared drawing view a size and a drawing
 * function built from the item, the tag size and the switches.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { DrawingView, type Measure } from '../../printouts';
import { priceTagDrawing, type TagContents } from './price-tag-drawing';
import type { PriceTagSize } from './price-tag-papers';
import type { PriceTagItem } from './shelf-goods';

/** One shelf label at its real size. */
@Component({
  selector: 'sv-price-tag',
  imports: [DrawingView],
  template: `
    <sv-drawing
      [width]="priceTagPaper().width"
      [height]="priceTagPaper().height"
      [draw]="draw()"
      [name]="item().name"
    />
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PriceTag {
  readonly item = input.required<PriceTagItem>();
  readonly priceTagPaper = input.required<PriceTagSize>();
  readonly itemContents = input.required<TagContents>();

  /**
   * The inputs are read here and not within the returned function, so a change to one of them
   * makes a new function, and the view receives it as a changed input.
   */
  protected readonly draw = computed(() => {
    const [item, size, shown] = [this.item(), this.priceTagPaper(), this.itemContents()];
    return (measure: Measure) => priceTagDrawing(item, size, shown, measure);
  });
}
