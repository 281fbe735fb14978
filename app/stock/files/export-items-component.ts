/*
 * Exports products to a CSV file, chosen by category and by the two date fields. The category list
 * is requested first, and its arrival sets hasCategories. submit then refuses bad dates and an
 * empty choice, has ProductFiles build the text while the spinner shows the progress, and saves
 * the file only if there is something in it.
 */
import { ChangeDetectionStrategy, Component, inject, signal, viewChild, viewChildren } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { NO_CATEGORY_ID } from '../../core/records';
import { SpinnerService } from '../../platform/spinner';
import { CategoryActions, Requests } from '../../store';
import { exportFileName, saveCsv } from '../../widgets/csv';
import { DatepickerInput } from '../../widgets/dates';
import { FormEnter, PageBar, Saving } from '../../widgets/page-parts';
import { MultipleCategorySelector } from '../../widgets/selectors';
import { SharedFormsModule, SharedListModule } from '../../widgets/shared';
import { ProductFiles } from './product-files';

/** Writes the products of the chosen categories as a file that the import takes back. */
@Component({
  selector: 'sv-export-items-component',
  imports: [SharedListModule, SharedFormsModule, PageBar, FormEnter, DatepickerInput, MultipleCategorySelector],
  templateUrl: './export-items-component.html',
  styles: 'sv-multiple-category-selector { padding: 0 var(--sv-gutter) var(--sv-gap); }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExportItemsComponent {
  protected readonly maxDate = new Date();
  protected readonly saving = new Saving();
  protected readonly form = new FormGroup({ createdAt: new FormControl(''), updatedAt: new FormControl('') });
  protected readonly hasCategories = signal(false);
  /**
   * Begins without controls; tickAll reaches those that have been added by the time it is called.
   */
  protected readonly boxes = new FormGroup<Record<string, FormControl<boolean>>>({});

  private readonly dates = viewChildren(DatepickerInput);
  /**
   * Not required, unlike a plain required view child: until the selector is in the view this is
   * undefined, and submit treats that as nothing ticked.
   */
  private readonly selector = viewChild(MultipleCategorySelector);
  private readonly files = inject(ProductFiles);
  private readonly spinner = inject(SpinnerService);

  constructor() {
    // The selector keeps to the first list it sees: a category that came since would be left out unseen.
    void inject(Requests)
      .ask(CategoryActions.requestCategories({}), CategoryActions.requestedCategories)
      .then(() => this.hasCategories.set(true));
  }

  protected tickAll(): void {
    for (const box of Object.values(this.boxes.controls)) box.setValue(true);
  }

  protected submit(): Promise<void> {
    return this.saving.run('changeProducts', async () => {
      // Checked on the inputs and not on the form, whose two controls have no validators and so
      // would report no fault.
      if (this.dates().some(date => date.invalid)) return this.saving.refuse('inventory.export_item.toast.unknown');
      const ticked = this.selector()?.getSelectedData() ?? [];
      if (!ticked.length) return this.saving.refuse('inventory.export_item.toast.invalid_category');
      // Taken before the export, so that the file name carries the time at which it began, however
      // long it runs.
      const time = new Date();
      const categories = ticked.filter(({ _id }) => _id !== NO_CATEGORY_ID);
      // The entry for products without a category is not a real category, so it is filtered out
      // and passed as a flag. With three ticked, that entry among them, two categories remain, and
      // 2 < 3 sets withoutCategory. If it is the only one ticked, categories is empty and the flag
      // alone makes the choice.
      const choice = { ...this.form.value, categories, withoutCategory: categories.length < ticked.length };
      const text = await this.spinner.during(tell =>
        this.files.export(choice, (done, all) => tell(`กำลังส่งออก ${done}/${all}`)),
      );
      // An empty text means that no product matched; stopping here keeps an empty file from being
      // saved and success from being reported.
      if (!text) return this.saving.refuse('inventory.export_item.toast.not_found_item');
      saveCsv(exportFileName(time), text);
      await this.saving.succeed('inventory.export_item.toast.success');
    });
  }
}
