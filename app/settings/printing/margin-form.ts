/*
 * Shows one number box per side of the paper, bound to the control of the same name in a group
 * that the parent owns, so typed margins land straight in the parent's form. The right control is
 * created disabled in print-form; typing in the left box fills it from here.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { MarginControls } from './print-form';

/** The four margins of a printout, each where it lies on the paper. The right one follows the left. */
@Component({
  selector: 'sv-margin-form',
  imports: [ReactiveFormsModule, TranslatePipe],
  host: { class: 'sv-field', role: 'group' },
  template: `
    <span>
      {{ label() | translate }} <small class="sv-note">{{ 'device_setting.millimeter_unit' | translate }}</small>
    </span>
    <div class="sides">
      @for (side of sides; track side) {
        <label [style.grid-area]="side.name">
          <span class="sv-hint">{{ side.label | translate }}</span>
          <!-- The range guides the arrows only: a printer may well need more. -->
          <input
            class="sv-input"
            type="number"
            [attr.min]="0"
            [attr.max]="24"
            [attr.name]="side.name"
            [formControl]="formControls().controls[side.name]"
            (input)="side.name === 'left' ? onMarginLeftChange($event) : null"
          />
        </label>
      }
    </div>
  `,
  styleUrl: './margin-form.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MarginForm {
  readonly label = input.required<string>();
  readonly formControls = input.required<MarginControls>();
  /**
   * Each name is both a control's key and a CSS grid area, so a renamed side would lose its
   * binding and its place.
   */
  protected readonly sides = [
    { name: 'top', label: 'device_setting.margin_top_text' },
    { name: 'left', label: 'device_setting.margin_left_text' },
    { name: 'right', label: 'device_setting.margin_right_text' },
    { name: 'bottom', label: 'device_setting.margin_bottom_text' },
  ] as const;

  /**
   * An emptied box reads as NaN and becomes null; 7.5 on the left puts 7.5 on the right. Filling
   * the form from code raises no input event, so a stored right margin that differs from the left
   * stays until somebody types there.
   */
  protected onMarginLeftChange({ target }: Event): void {
    const left = (target as HTMLInputElement).valueAsNumber;
    this.formControls().controls.right.setValue(Number.isNaN(left) ? null : left);
  }
}
