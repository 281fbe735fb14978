import { ChangeDetectionStrategy, Component, ElementRef, effect, inject, input } from '@angular/core';
import { MarkupView } from '../printing/markup';
import { qrPicture } from './qr-picture';

/** A text as a QR code with its white border: a square as wide as this element. */
@Component({
  selector: 'sv-qr-code',
  template: '',
  styles: ':host { display: block; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QrCode {
  readonly text = input.required<string>();
  private readonly view = new MarkupView(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);

  constructor() {
    effect(() => void this.view.show(qrPicture(this.text())));
  }
}
