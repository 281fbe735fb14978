/*
 * Lays out the settings form for a page of labels, taking all it shows from the page object it is
 * given, with the page's own sample placed inside as content.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonCheckbox } from '@ionic/angular';
import { ChoiceField, type Choice } from '../../widgets/choice-field';
import { InputNumber } from '../../widgets/number-input';
import { FormEnter, PageBar } from '../../widgets/page-parts';
import { SharedFormsModule, SharedListModule } from '../../widgets/shared';
import { FormField } from '../../widgets/text-fields';
import type { SheetPage } from './sheet-page';

/** The settings of a page of labels. Its content is the sample. */
@Component({
  selector: 'sv-sheet-frame',
  imports: [SharedListModule, SharedFormsModule, IonCheckbox, ChoiceField, FormEnter, FormField, InputNumber, PageBar],
  templateUrl: './sheet-frame.html',
  styleUrl: './sheet-frame.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SheetFrame {
  /**
   * The page passes itself in, so the form and its values stay there and this component keeps no
   * copy.
   */
  readonly page = input.required<SheetPage>();

  /**
   * The name is both value and text, because SheetPage finds the chosen option again by its name.
   */
  protected choices(options: readonly { name: string }[]): Choice<string>[] {
    return options.map(({ name }) => ({ value: name, text: name }));
  }
}
