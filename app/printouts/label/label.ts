import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  ViewEncapsulation,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
} from '@angular/core';
import { MarkupView } from '../printing/markup';
import { type DrugLabel, type LabelTranslateMessages, labelWords } from './drug-label';
import { LABEL_STYLES, labelPrintStyles } from './label-markup';
import { type GivenLabelPaper, labelPaper } from './label-paper';
import { fittedLabel } from './label-printout';

// The element carries the paper's measures, for whoever prints it; on screen it is a card that can be read.
const ON_SCREEN = `
sv-label { display: block; padding: 24px; border: var(--sv-hairline); background: #fff; }
sv-label .label-inner-container { width: auto !important; min-height: 0 !important; padding: 0 !important;
  font-size: 1rem !important; }
`;

/** One drug label on screen. To print without showing it, `labelPrintout` needs no component. */
@Component({
  selector: 'sv-label',
  template: '',
  styles: [LABEL_STYLES, ON_SCREEN],
  host: { class: 'label-page' },
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Label {
  readonly index = input(0);
  readonly label = input<DrugLabel>();
  readonly config = input<GivenLabelPaper>();
  readonly shopName = input('');
  readonly address = input('');
  readonly contact = input('');
  readonly translateMessages = input<LabelTranslateMessages>({});

  private readonly view = new MarkupView(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  private readonly shown = linkedSignal(this.label);
  private readonly givenPaper = linkedSignal(this.config);
  private readonly paper = computed(() => labelPaper(this.givenPaper()));

  constructor() {
    effect(() => void this.draw());
  }

  /** The label, up to date with everything that has been set. */
  get element(): HTMLElement | undefined {
    return this.draw();
  }

  getStyles(): string {
    return labelPrintStyles(this.paper());
  }

  setConfig(config?: GivenLabelPaper): void {
    this.givenPaper.set(config);
  }

  updateContents(label?: DrugLabel): void {
    if (label) this.shown.set({ ...label });
    this.draw();
  }

  private draw(): HTMLElement | undefined {
    const header = { shopName: this.shopName(), address: this.address(), contact: this.contact() };
    return this.view.show(fittedLabel(this.shown() ?? {}, header, labelWords(this.translateMessages()), this.paper()));
  }
}
