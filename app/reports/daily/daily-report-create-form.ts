/*
 * Collects the choices for a daily sales report: the buyers, their types and the payment channels.
 * The base form handles name, period and sending; on submit it calls choices, which returns either
 * the rest of the request or the key of a message. The customer signal steers an effect that
 * enables the type boxes, and the boxes' controls hold the ticks until choices reads them.
 */
import { ChangeDetectionStrategy, Component, effect, inject, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CUSTOMER_TYPES } from '../../core/records';
import { I18nService } from '../../platform/texts';
import { CHANNEL_NAMES, DailyReportServices, type DailyReportRequest } from '../../services/reports/daily';
import { CheckboxGrid, type Checkbox } from '../../widgets/selectors';
import { ReportCreateForm, ReportForm, ReportSection, type ReportChoices } from '../frame';
import { ChoiceChips, type ChipChoice } from '../takings/choice-chips';
import { salesPeriodLimits } from '../takings/sales-figures';

type Buyers = DailyReportRequest['customer'];

const TEXTS = 'daily_reports.nothing';

/**
 * The label key also yields the description key: 'customer' gives daily_reports.nothing.customer
 * and daily_reports.nothing.customer_description.
 */
const buyers = (value: Buyers, key: string): ChipChoice<Buyers> => ({
  value,
  label: `${TEXTS}.${key}`,
  description: `${TEXTS}.${key}_description`,
});

const tick = () => new FormControl(true, { nonNullable: true });

/**
 * Reads the control's value and not its enabled state, so boxes that are disabled but ticked still
 * count.
 */
const ticked = <Value>(boxes: readonly (Checkbox & { value: Value })[]): Value[] =>
  boxes.filter(({ control }) => control.value).map(({ value }) => value);

@Component({
  selector: 'sv-daily-report-nothing-component',
  imports: [CheckboxGrid, ChoiceChips, ReportForm, ReportSection],
  template: `
    <sv-report-form [page]="this">
      <sv-report-section name="customer_form">
        <sv-choice-chips [choices]="buyers" [(value)]="customer" />
      </sv-report-section>
      <sv-report-section name="customer_type_form">
        <sv-checkbox-grid class="three" [boxes]="customerTypes" />
      </sv-report-section>
      <sv-report-section name="payment_form">
        <sv-checkbox-grid [boxes]="channels" />
      </sv-report-section>
    </sv-report-form>
  `,
  styles: `
    sv-checkbox-grid {
      padding: var(--sv-gap) var(--sv-gutter);
    }

    .three {
      grid-template-columns: repeat(3, minmax(0, 1fr));
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DailyReportCreateForm extends ReportCreateForm<DailyReportRequest> {
  /**
   * Setting the limits is what makes the base form check the period as well as the name.
   */
  override readonly periodLimits = salesPeriodLimits();
  protected readonly generator = inject(DailyReportServices);

  /**
   * Must stay above the box lists, whose initialisers already use it.
   */
  private readonly words = inject(I18nService);

  protected readonly buyers = [
    buyers('all', 'all_customer'),
    buyers('customer', 'customer'),
    buyers('no_customer', 'non_customer'),
  ];
  protected readonly customer = signal<Buyers>('all');
  /**
   * The names are looked up once, when the form is created.
   */
  protected readonly customerTypes = CUSTOMER_TYPES.map(({ name, value }) => ({
    value,
    control: tick(),
    name: this.words.text(name),
  }));
  protected readonly channels = CHANNEL_NAMES.map(value => {
    // One channel is spelled differently in the texts: halfHalf reads half_half and
    // half_half_description.
    const key = `${TEXTS}.${value === 'halfHalf' ? 'half_half' : value}`;
    return { value, control: tick(), name: this.words.text(key), note: this.words.text(`${key}_description`) };
  });

  constructor() {
    super();
    // The form starts with 'all', so the type boxes begin disabled. Disabling keeps their ticks
    // for when the user switches to 'customer'.
    effect(() => {
      const areAsked = this.customer() === 'customer';
      for (const { control } of this.customerTypes) control[areAsked ? 'enable' : 'disable']();
    });
  }

  /**
   * The base form calls this after the period has been validated, which the period getter relies
   * on.
   */
  protected choices(): ReportChoices<DailyReportRequest> | string {
    const [customer, customerTypes, paymentChannel] = [
      this.customer(),
      ticked(this.customerTypes),
      ticked(this.channels),
    ];
    if (!paymentChannel.length) return `${TEXTS}.alert.payment_channel`;
    // No ticked type is a fault just for 'customer'. With 'all' and no type ticked, the request
    // goes out with an empty list.
    if (customer === 'customer' && !customerTypes.length) return `${TEXTS}.alert.customer_type`;
    return { date: this.period, customer, customerTypes, paymentChannel };
  }
}
