/*
 * Shows one label by handing the drawing view a size and a function that draws. Both are derived
 * from the label input, so a new label brings a new size and a new function.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { Measure } from '../sheets/drawing';
import { DrawingView } from '../sheets/drawing-view';
import { type BarcodeLabel, barcodeDrawing } from './barcode-label';

/** A barcode label on screen, as the sheet prints it. */
@Component({
  selector: 'sv-barcode',
  imports: [DrawingView],
  template: `<sv-drawing [width]="width()" [height]="height()" [draw]="draw()" [name]="label().barcode" />`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Barcode {
  readonly label = input.required<BarcodeLabel>();

  /**
   * A missing size or a 0 falls back to a label of 40 by 30 mm.
   */
  protected readonly width = computed(() => this.label().paper?._width || 40);
  protected readonly height = computed(() => this.label().paper?._height || 30);
  /**
   * The signals are read before the function is returned; read inside it, they would not be
   * tracked here and a changed label would leave the old function in place.
   */
  protected readonly draw = computed(() => {
    const [label, width, height] = [this.label(), this.width(), this.height()];
    return (measure: Measure) => barcodeDrawing(label, width, height, measure);
  });
}
