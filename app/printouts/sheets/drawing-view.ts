/*
 * Shows one label as an inline SVG whose viewBox counts in the same millimetres as its CSS size,
 * so one drawing unit is one millimetre. The draw function is handed a way to measure text and
 * returns plain data, from which the template and the bar path are derived. Both are computed from
 * signals, so a new label or a new measure redraws them without further calls.
 */
import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';
import { Logger } from '../../core/logger';
import { barsPath } from '../codes/bars';
import { PRINT_FONTS } from '../printing/printout';
import { BORDER, type Drawing, type Measure } from './drawing';

/** A label on screen at its real size, as its sheet prints it. */
@Component({
  selector: 'sv-drawing',
  template: `
    <svg
      role="img"
      text-rendering="geometricPrecision"
      [attr.aria-label]="name()"
      [attr.viewBox]="'0 0 ' + width() + ' ' + height()"
      [attr.font-family]="fonts"
      [style.width.mm]="width()"
      [style.height.mm]="height()"
    >
      @if (drawing().band; as band) {
        <rect width="100%" [attr.height]="band.height" [attr.fill]="band.color" />
      }
      @if (drawing().hasBorder) {
        <rect
          width="100%"
          height="100%"
          fill="none"
          [attr.stroke]="border.color"
          [attr.stroke-width]="2 * border.width"
          [attr.stroke-dasharray]="border.dash"
        />
      }
      <path [attr.d]="bars()" />
      @for (line of drawing().texts; track $index) {
        <text
          [attr.x]="line.x"
          [attr.y]="line.y"
          [attr.font-size]="line.size"
          [attr.text-anchor]="line.anchor ?? 'middle'"
          [attr.font-weight]="line.isBold ? 700 : 400"
          [attr.font-style]="line.isItalic ? 'italic' : 'normal'"
          [textContent]="line.text"
        />
      }
    </svg>
  `,
  styles: ':host { display: grid; place-items: center; } svg { background: #fff; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrawingView {
  readonly width = input.required<number>();
  readonly height = input.required<number>();
  readonly draw = input.required<(measure: Measure) => Drawing>();
  readonly name = input<string | null>();

  protected readonly fonts = PRINT_FONTS;
  /**
   * The template doubles this width because a stroke is centred on its edge and the outer half is
   * clipped by the SVG: of 0.52 mm, 0.26 mm stays visible.
   */
  protected readonly border = BORDER;
  /** Set anew once the bold face is there: until then a stand-in would be measured. */
  private readonly measure = signal<Measure>(measureOnScreen);
  protected readonly drawing = computed(() => this.draw()(this.measure()));
  protected readonly bars = computed(() => {
    const { code } = this.drawing();
    return code ? barsPath(code, code.left, code.top, code.height) : '';
  });

  constructor() {
    // The sample holds a Thai and a Latin letter, so faces split by script are both loaded. The
    // measure is wrapped in a new function because a signal ignores a value identical to its old
    // one, and the drawing would keep its first widths.
    document.fonts.load(`700 1em ${PRINT_FONTS}`, 'กA').then(
      () => this.measure.set((text, isBold) => measureOnScreen(text, isBold)),
      (error: unknown) => Logger.warn('typeface not loaded', error),
    );
  }
}

/**
 * Measures at 100px and divides by 100: a text 250px wide gives 2.5, which takes 10 mm in type of
 * size 4.
 */
function measureOnScreen(text: string, isBold?: boolean): number {
  const pen = new OffscreenCanvas(1, 1).getContext('2d');
  if (!pen) return text.length;
  pen.font = `${isBold ? 700 : 400} 100px ${PRINT_FONTS}`;
  return pen.measureText(text).width / 100;
}
