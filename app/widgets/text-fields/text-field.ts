/*
 * Joins a text control to its rules and works out what its template needs: the type of the input
 * and the fault to show. Value and validity stay in the control that the parent passes in. The
 * control's events are turned into a signal, so that the computed fault follows changes which the
 * inputs alone don't announce.
 */
import { ChangeDetectionStrategy, Component, type ElementRef, computed, input, viewChild } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import { switchMap } from 'rxjs';
import { type FieldRules, type TextControl, faultOf } from './field-rules';

/** A labelled field of text with the message of the rule that it breaks. */
@Component({
  selector: 'sv-text-field',
  imports: [ReactiveFormsModule, TranslatePipe],
  templateUrl: './text-field.html',
  styles: ':host { display: block; min-width: 0 }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextField {
  readonly name = input.required<string>();
  readonly control = input.required<TextControl>();
  readonly rules = input.required<FieldRules>();
  readonly readonly = input(false);
  readonly placeholder = input('');

  private readonly field = viewChild<ElementRef<HTMLElement>>('field');
  private readonly lastEvent = toSignal(toObservable(this.control).pipe(switchMap(control => control.events)));

  protected readonly type = computed(() => {
    const { kind } = this.rules();
    return kind === 'tel' || kind === 'email' ? kind : 'text';
  });

  /** Nobody is corrected while typing for the first time. */
  protected readonly fault = computed(() => {
    // Read for the dependency alone: `touched`, `dirty` and `errors` notify no computed, and
    // without this line the cached fault would go stale.
    this.lastEvent();
    const control = this.control();
    return control.touched && control.dirty ? faultOf(control, this.rules()) : undefined;
  });

  get element(): HTMLElement | undefined {
    return this.field()?.nativeElement;
  }
}
