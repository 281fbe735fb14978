/*
 * Lets a branch choose how VAT is treated and how totals are rounded, with switches that keep one
 * another consistent. The base class hands a loaded record to setFormGroupValues and stores what
 * prepareData returns. A record names one rounding, which the form spreads over three switches;
 * ROUNDINGS translates in both directions.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { type FormControl, NonNullableFormBuilder } from '@angular/forms';
import { SETTINGS_FORM } from '../form';
import { type BranchRecord, type CalculationSettings, calculationOf } from './branch-settings';
import { BranchSettingsPage } from './branch-settings-page';

const ROUNDINGS = [
  { mode: 'roundUp', control: 'satangRoundUp', texts: 'round_up', tag: 'ROUND UP' },
  { mode: 'roundDown', control: 'satangRoundDown', texts: 'round_down', tag: 'ROUND DOWN' },
  { mode: 'satang', control: 'thaiBahtCalculation', texts: 'satang', tag: 'SATANG' },
] as const;

/** The satang rule by example: the amount, what happens to it, and the result. */
const SAMPLES = [
  { amount: '1-12', rule: 'round_down', to: '0' },
  { amount: '13-24', rule: 'round_up', to: '25' },
  { amount: '25', rule: 'no_round' },
  { amount: '26-37', rule: 'round_down', to: '25' },
  { amount: '38-49', rule: 'round_up', to: '50' },
  { amount: '50', rule: 'no_round' },
  { amount: '51-62', rule: 'round_down', to: '50' },
  { amount: '63-74', rule: 'round_up', to: '75' },
  { amount: '75', rule: 'no_round' },
  { amount: '76-87', rule: 'round_down', to: '75' },
  { amount: '88-99', rule: 'round_up', to: '1', toUnit: 'baht' },
  { amount: '1', unit: 'baht', rule: 'no_round' },
];

/** VAT, and how the total of a sale is rounded. */
@Component({
  selector: 'sv-calculation-setting-page',
  imports: [SETTINGS_FORM],
  templateUrl: './calculation-setting-page.html',
  styleUrls: ['../form/settings-page.css', './calculation-setting-page.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CalculationSettingPage extends BranchSettingsPage {
  readonly texts = 'calculation_setting';
  protected readonly view = 'calculationSetting';
  protected readonly roundings = ROUNDINGS;
  protected readonly samples = SAMPLES;

  /**
   * excludeVAT exists in the form only, as the opposite of includeVAT, and is never stored.
   */
  readonly form = inject(NonNullableFormBuilder).group({
    hasVAT: false as boolean,
    includeVAT: true as boolean,
    excludeVAT: false as boolean,
    satangRoundUp: false as boolean,
    satangRoundDown: false as boolean,
    thaiBahtCalculation: false as boolean,
  });

  constructor() {
    super();
    const { hasVAT, includeVAT, excludeVAT } = this.form.controls;
    includeVAT.valueChanges.subscribe(isOn => turn(excludeVAT, !isOn));
    excludeVAT.valueChanges.subscribe(isOn => turn(includeVAT, !isOn));
    // Enabling or disabling a control also emits its value, which would set off the two
    // subscriptions above; emitEvent: false prevents that.
    hasVAT.valueChanges.subscribe(isOn => {
      for (const control of [includeVAT, excludeVAT])
        if (isOn && !this.isDisable) control.enable({ emitEvent: false });
        else control.disable({ emitEvent: false });
    });
    const rules = ROUNDINGS.map(({ control }) => this.form.controls[control]);
    for (const rule of rules)
      rule.valueChanges.subscribe(isOn => {
        // Switching one rule on switches the others off. Switching it off leaves the others alone,
        // so all three can be off, which means no rounding.
        if (isOn) for (const other of rules) turn(other, other === rule);
      });
  }

  protected setFormGroupValues(record: BranchRecord): void {
    const { thaiBahtCalculation, hasVAT, includeVAT } = calculationOf(record);
    // Patching emits changes, so the VAT switches are enabled or disabled to fit the loaded
    // record.
    this.form.patchValue({ hasVAT, includeVAT, excludeVAT: !includeVAT });
    for (const { mode, control } of ROUNDINGS) turn(this.form.controls[control], mode === thaiBahtCalculation);
  }

  protected prepareData(): CalculationSettings {
    // The raw value includes disabled controls; without it includeVAT would be missing while VAT
    // is off.
    const values = this.form.getRawValue();
    const thaiBahtCalculation = ROUNDINGS.find(({ control }) => values[control])?.mode ?? '';
    return { thaiBahtCalculation, hasVAT: values.hasVAT, includeVAT: values.includeVAT };
  }
}

/** Controls that follow one another come to rest: nothing is set that holds already. */
function turn(control: FormControl<boolean>, isOn: boolean): void {
  // setValue emits even for an unchanged value, so without this check includeVAT and excludeVAT
  // would set each other endlessly.
  if (control.value !== isOn) control.setValue(isOn);
}
