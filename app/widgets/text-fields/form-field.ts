import { ChangeDetectionStrategy, Component, computed, contentChild, input } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { NgControl, type AbstractControl, type ValidationErrors } from '@angular/forms';
import { EMPTY, switchMap } from 'rxjs';
import { SharedCommonModule } from '../shared';

type Limit = Partial<Record<'requiredLength' | 'min' | 'max', number>>;

/** The first rule that a value breaks, with the limit that its message names. */
function brokenRule(errors: ValidationErrors | null): { rule: string; limit?: number } | undefined {
  const [rule, details] = Object.entries<Limit>(errors ?? {})[0] ?? [];
  return rule ? { rule, limit: details?.requiredLength ?? details?.min ?? details?.max } : undefined;
}

/** True when the form can't be saved as it is; all its faults then show. */
export function showsFaults(form: AbstractControl): boolean {
  if (!form.invalid) return false;
  form.markAllAsDirty();
  form.markAllAsTouched();
  return true;
}

/** The label above a form control and the fault beneath it. Nobody is corrected while typing. */
@Component({
  selector: 'sv-form-field',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(focusout)': 'leave()', '[class.has-fault]': '!!fault()' },
  template: `
    <!-- eslint-disable-next-line @angular-eslint/template/label-has-associated-control -- the control is projected -->
    <label class="sv-field">
      <span>
        {{ label() | translate }}
        @if (note(); as note) {
          <small class="sv-note">{{ note | translate }}</small>
        }
      </span>
      <ng-content />
    </label>
    @if (fault(); as fault) {
      <small class="sv-fault" role="alert">{{ fault.key | translate: { value: (fault.limit | number) } }}</small>
    }
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }

    :host(.has-fault) > .sv-field {
      --sv-line-strong: var(--ion-color-danger);
      --sv-focus: var(--ion-color-danger);
    }

    /* One line lies in the gap below the field; only a second one asks for room. */
    .sv-fault {
      display: block;
      margin-bottom: -1.5em;
      line-height: 1.5;
    }
  `,
})
export class FormField {
  readonly label = input.required<string>();
  readonly note = input<string>();
  /** The group of the messages, and this field's name in it: its key is the rule, an underscore and that name. */
  readonly faults = input<readonly [group: string, name: string]>();

  protected readonly field = contentChild.required(NgControl);
  private readonly lastEvent = toSignal(
    toObservable(this.field).pipe(switchMap(field => field.control?.events ?? EMPTY)),
  );

  protected readonly fault = computed(() => {
    this.lastEvent();
    const { errors, touched, dirty } = this.field();
    const broken = touched && dirty ? brokenRule(errors) : undefined;
    const [group, name] = this.faults() ?? [];
    return broken && group ? { key: `${group}.${broken.rule}_${name}`, limit: broken.limit } : undefined;
  });

  /** Only passing through a field is no reason to find fault with it. */
  protected leave(): void {
    const { control } = this.field();
    if (control?.dirty) control.markAsTouched();
  }
}
