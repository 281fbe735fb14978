import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { barsPath } from '../codes/bars';
import { PRINT_FONTS } from '../printing/printout';
import {
  type BarcodeContents,
  type BarcodeItem,
  type BarcodeLabel,
  type BarcodePaper,
  barcodeDrawing,
} from './barcode-label';

/** A barcode label on screen, as the sheet prints it. */
@Component({
  selector: 'sv-barcode',
  template: `
    <svg
      role="img"
      text-anchor="middle"
      text-rendering="geometricPrecision"
      [attr.aria-label]="barcode()"
      [attr.viewBox]="'0 0 ' + size().width + ' ' + size().height"
      [attr.font-family]="fonts"
      [style.width]="paper()?.width"
      [style.height]="paper()?.height"
    >
      <path [attr.d]="bars()" />
      @for (line of drawing().texts; track $index) {
        <text [attr.x]="line.x" [attr.y]="line.y" [attr.font-size]="line.size">{{ line.text }}</text>
      }
    </svg>
  `,
  styles: ':host { display: grid; place-items: center; } svg { background: #fff; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Barcode {
  readonly barcode = input<string | null>();
  readonly format = input('CODE128');
  readonly paper = input<BarcodePaper>();
  readonly detail = input(true);
  readonly item = input<BarcodeItem>();
  readonly itemContents = input<BarcodeContents>();

  /** The same label as plain data, which is what a sheet is made from. */
  readonly label = computed<BarcodeLabel>(() => ({
    barcode: this.barcode(),
    format: this.format(),
    paper: this.paper(),
    detail: this.detail(),
    item: this.item(),
    itemContents: this.itemContents(),
  }));
  readonly isValid = computed(() => this.drawing().isValid);
  readonly itemDisplayName = computed(() => this.item()?.displayName ?? '');

  protected readonly fonts = PRINT_FONTS;
  protected readonly size = computed(() => ({
    width: this.paper()?._width || 40,
    height: this.paper()?._height || 30,
  }));
  protected readonly drawing = computed(() =>
    barcodeDrawing(this.label(), this.size().width, this.size().height, measure),
  );
  protected readonly bars = computed(() => {
    const { code } = this.drawing();
    return code ? barsPath(code, code.left, code.top, code.height) : '';
  });
}

function measure(text: string): number {
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  if (!pen) return text.length;
  pen.font = `100px ${PRINT_FONTS}`;
  return pen.measureText(text).width / 100;
}
