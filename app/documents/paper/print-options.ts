/*
 * Asks in a popover which paper to print on. `PrintOptionsService.present` opens the
 * `PrintOptions` component and waits; a click on a paper dismisses the popover with that choice
 * and a `submit` mark. `present` returns only a result that carries the mark, so a popover closed
 * without a choice gives undefined.
 */
import {
  ChangeDetectionStrategy,
  Component,
  Injectable,
  ViewEncapsulation,
  computed,
  inject,
  input,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';

/**
 * `thermal` has no counterpart in `TemplateChoice`, so a caller has to handle it before asking for
 * templates.
 */
export type PaperChoice = { type: 'thermal' } | { type: 'fanfold' } | { type: 'a4'; date: boolean };

export type PrintOptionsResult = PaperChoice & { submit: true };

/** The texts are translation keys. */
export type PrintOptionsProps = { disableThermalPrint?: boolean } & Partial<
  Record<'title' | 'receiptThermalPaper' | 'fanfoldPaper' | 'a4Paper' | 'a4WithoutDatePaper', string>
>;

/**
 * Without encapsulation these styles apply to the whole page, which is why the rules for the
 * heading and rows start with the component's own tag. `.print-options-popover` is the name that
 * the service passes when it creates the popover.
 */
@Component({
  selector: 'sv-print-options',
  imports: [TranslatePipe],
  template: `
    <header class="sv-heading">
      <h2>{{ title() | translate }}</h2>
    </header>
    @for (paper of papers(); track paper.text) {
      <button type="button" class="sv-row" (click)="choose(paper.choice)">{{ paper.text | translate }}</button>
    }
  `,
  styles: `
    .print-options-popover {
      --min-width: 320px;
    }
    sv-print-options .sv-heading {
      margin: 0;
      padding: 14px 12px 8px;
    }
    sv-print-options .sv-row {
      width: 100%;
      min-height: 56px;
    }
  `,
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class PrintOptions {
  /**
   * The inputs bear the same names as the keys of `PrintOptionsProps`, which `present` hands over
   * as `componentProps`; rename them together.
   */
  readonly disableThermalPrint = input(false);
  readonly title = input('print_options.title');
  readonly receiptThermalPaper = input('print_options.thermal');
  readonly fanfoldPaper = input('print_options.fanfold');
  readonly a4Paper = input('print_options.a4');
  readonly a4WithoutDatePaper = input('print_options.a4_without_date');

  protected readonly papers = computed(() => {
    const all: { text: string; choice: PaperChoice }[] = [
      { text: this.receiptThermalPaper(), choice: { type: 'thermal' } },
      { text: this.fanfoldPaper(), choice: { type: 'fanfold' } },
      { text: this.a4Paper(), choice: { type: 'a4', date: true } },
      { text: this.a4WithoutDatePaper(), choice: { type: 'a4', date: false } },
    ];
    // Cuts off the first entry to hide thermal paper, so that entry has to stay first.
    return all.slice(this.disableThermalPrint() ? 1 : 0);
  });

  private readonly popovers = inject(PopoverServices);

  protected choose(choice: PaperChoice): void {
    void this.popovers.dismiss({ ...choice, submit: true });
  }
}

@Injectable({ providedIn: 'root' })
export class PrintOptionsService {
  private readonly popovers = inject(PopoverServices);

  /** Asks for the paper beside the button that was pressed. Nothing when none was chosen. */
  async present(event: Event | undefined, props: PrintOptionsProps = {}): Promise<PrintOptionsResult | undefined> {
    const options = { component: PrintOptions, componentProps: props, event };
    const result = await this.popovers.create<PrintOptionsResult>(options, 'print-options-popover');
    return result?.submit ? result : undefined;
  }

  dismiss(): Promise<boolean> {
    // The empty object has no `submit`, so it does not count as a choice.
    return this.popovers.dismiss({});
  }
}
