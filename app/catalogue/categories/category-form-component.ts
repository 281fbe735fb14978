/*
 * Offers the fields of a category and gives their cleaned values to the page around it, which does
 * the saving. On init the given category fills the controls and a snapshot of the values is taken;
 * isChanged later compares against it. Submitting and deleting are only announced as events, so
 * the parent calls invalid and getData itself when it is ready to write.
 */
import {
  ChangeDetectionStrategy,
  Component,
  inject,
  input,
  output,
  viewChild,
  type ElementRef,
  type OnInit,
} from '@angular/core';
import { NonNullableFormBuilder } from '@angular/forms';
import { focusFirst } from '../../platform/keyboard';
import type { CategoryData } from '../../services/categories';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormEnter } from '../../widgets/page-parts';
import { FormField, between, notBlank, showsFaults } from '../shared';
import type { CategoryValues } from './category-rules';

/**
 * One set of validators shared by the three fields; the name adds notBlank to it.
 */
const LENGTH = between(4, 60);

/** Name, description and code of a category. */
@Component({
  selector: 'sv-category-form',
  imports: [SharedCommonModule, SharedFormsModule, FormField, FormEnter],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: '../shared/forms.css',
  template: `
    @let faults = 'category.form.invalid_form';
    <form [formGroup]="formGroup" (svEnter)="onSubmit.emit($event)">
      <section class="sv-section">
        <header class="sv-heading">
          <h2>{{ 'category.form.form_title' | translate }}</h2>
          <p>{{ 'category.form.form_subtitle' | translate }}</p>
        </header>
        <div class="sv-fields">
          <sv-form-field class="wide" label="category.form.name" [faults]="[faults, 'name']">
            <input #first formControlName="name" autocomplete="off" />
          </sv-form-field>
          <sv-form-field class="wide" label="category.form.description" [faults]="[faults, 'description']">
            <input formControlName="description" autocomplete="off" />
          </sv-form-field>
          <sv-form-field class="wide" label="category.form.code" [faults]="[faults, 'code']">
            <input formControlName="code" autocomplete="off" />
          </sv-form-field>
        </div>
      </section>
    </form>
    @if (deletable()) {
      <ion-button class="delete" fill="clear" color="danger" (click)="onDelete.emit()">
        {{ 'category.form.button.remove' | translate }}
      </ion-button>
    }
  `,
})
export class CategoryFormComponent implements OnInit {
  /**
   * Left out when a category is being created, in which case the fields start empty.
   */
  readonly category = input<CategoryData>();
  readonly deletable = input(false);
  readonly onSubmit = output<Event>();
  readonly onDelete = output();

  protected readonly formGroup = inject(NonNullableFormBuilder).group({
    name: ['', [notBlank, ...LENGTH]],
    description: ['', LENGTH],
    code: ['', LENGTH],
  });
  private readonly first = viewChild.required<ElementRef<HTMLInputElement>>('first');
  /**
   * The values after filling, as JSON; until ngOnInit has run it is empty and says nothing about
   * changes.
   */
  private atFirst = '';

  /**
   * Runs once, so the category must be present when the form is created; a later one would not
   * refill the fields.
   */
  ngOnInit(): void {
    const { name, description, code } = this.category() ?? {};
    // setValue demands a value for every control, and the controls hold strings, hence the empty
    // string for anything missing.
    this.formGroup.setValue({ name: name ?? '', description: description ?? '', code: code ?? '' });
    // Taken through getData and not from the raw input, so both sides of the later comparison are
    // trimmed alike.
    this.atFirst = JSON.stringify(this.getData());
  }

  focus(): void {
    focusFirst(this.first().nativeElement, 'sv-category-form');
  }

  invalid(): boolean {
    return showsFaults(this.formGroup);
  }

  isChanged(): boolean {
    // Spaces at the ends do not count: 'Teas' typed over as 'Teas ' is unchanged. Typing a value
    // and restoring it also counts as unchanged, which a dirty flag would not give.
    return JSON.stringify(this.getData()) !== this.atFirst;
  }

  getData(): CategoryValues {
    const { name, code, description } = this.formGroup.getRawValue();
    // Blank fields become null, so '  Teas ' gives 'Teas' and '   ' gives null. The key order is
    // fixed here, which the JSON comparison relies on.
    return { name: name.trim() || null, code: code.trim() || null, description: description.trim() || null };
  }
}
