/*
 * Runs the forms that add, change and delete a category. The abstract directive holds the shared
 * path: submit checks the form, looks for duplicates among the stored categories and hands the
 * values to write, which each of the two components implements with its own store request.
 * Progress, refusals and failures are reported through one Saving object. Success goes through
 * finish, which must mark the work as done before leaving, since canDeactivate otherwise holds
 * back a changed form.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, viewChild } from '@angular/core';
import { AlertServices } from '../../platform/alerts';
import { whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { CategoryServices, type CategoryData } from '../../services/categories';
import { CategoryActions, Requests, type Deed } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { PageBar, Saving } from '../../widgets/page-parts';
import { routedCategory } from '../shared';
import { CategoryFormComponent } from './category-form-component';
import { duplicateOf } from './category-rules';

/** What adding and changing a category have in common: all but the write. */
@Directive({ host: { class: 'sv-page' } })
abstract class CategoryEditor {
  /**
   * Names the deed under which submit runs; deleting does not use it and runs as
   * 'changeCategories' in both components.
   */
  protected abstract readonly deed: Deed;
  protected readonly routed = routedCategory();
  protected readonly saving = new Saving();
  protected readonly requests = inject(Requests);

  protected readonly form = viewChild(CategoryFormComponent);
  private readonly categories = inject(CategoryServices);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private isDone = false;

  canDeactivate(): boolean {
    // With no form on the page there is nothing to lose, so leaving is allowed.
    return this.isDone || !this.form()?.isChanged();
  }

  /**
   * Receives values that passed the form and duplicate checks. An implementation reports its own
   * failure and calls finish on success.
   */
  protected abstract write(category: CategoryData): Promise<void>;

  protected submit(): Promise<void> {
    return this.saving.run(this.deed, async () => {
      const form = this.form();
      // A missing form is refused just like an invalid one, before any categories are read.
      if (!form || form.invalid()) return this.saving.refuse('category.form.invalid_form.unknown');
      const values = form.getData();
      // All of them: the list beside the form may be narrowed by a search.
      const duplicate = duplicateOf(values, await this.categories.getCategories(), this.routed.id);
      // The duplicate found names the text to show, and the values are passed along for filling
      // it.
      if (duplicate) return this.saving.refuse(`category.form.invalid_form.${duplicate}`, values);
      await this.write(values as CategoryData);
    });
  }

  protected delete(): Promise<void> {
    return this.saving.run('changeCategories', async () => {
      const { _id, name } = this.routed.record() ?? {};
      const message = this.i18n.text('category.form.alert.warning_remove_category', { value: name });
      const submit = this.i18n.text('category.form.alert.remove_category');
      // Without a loaded record the question is not even asked; declining it ends the deed without
      // a request.
      if (!_id || !(await this.alerts.ask({ message, submit, danger: true }))) return;
      const request = CategoryActions.deleteCategory({ category: { _id } });
      const deleted = await this.requests.ask(request, CategoryActions.deletedCategory);
      // Returning here leaves isDone false, so unsaved changes in the form stay guarded.
      if (!deleted.ok) return this.saving.fail(deleted.code);
      await this.finish('category.page.toast.cancelled_success', '/category');
    });
  }

  protected finish(key: string, address: string): Promise<void> {
    // The form still differs from its first values after a save, so without this flag
    // canDeactivate would refuse the navigation to the address.
    this.isDone = true;
    return this.saving.succeed(key, address);
  }
}

@Component({
  selector: 'sv-category-create-component',
  imports: [SharedCommonModule, PageBar, LoadState, CategoryFormComponent],
  templateUrl: './category-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CategoryCreateComponent extends CategoryEditor {
  protected readonly deed = 'addCategories';

  constructor() {
    super();
    // Only a new category starts with the cursor in its first field; the edit component leaves the
    // focus alone.
    whenShown(() => this.form()?.focus());
  }

  protected async write(category: CategoryData): Promise<void> {
    const saved = await this.requests.ask(
      CategoryActions.createCategory({ category }),
      CategoryActions.createdCategory,
    );
    if (!saved.ok) return this.saving.fail(saved.code);
    // The id comes from the answer, as the new category has none before it is created.
    await this.finish('category.page.toast.created_success', `/category/view/${saved.answer.newCategory._id}`);
  }
}

@Component({
  selector: 'sv-category-edit-component',
  imports: [SharedCommonModule, PageBar, LoadState, CategoryFormComponent],
  templateUrl: './category-editor.html',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CategoryEditComponent extends CategoryEditor {
  protected readonly deed = 'changeCategories';

  protected async write(category: CategoryData): Promise<void> {
    // The id is taken from the route and not from the form, whose values do not include one.
    const _id = this.routed.id ?? '';
    const request = CategoryActions.updateCategory({ _id, category });
    const saved = await this.requests.ask(request, CategoryActions.updatedCategory);
    if (!saved.ok) return this.saving.fail(saved.code);
    await this.finish('category.page.toast.updated_success', `/category/view/${_id}`);
  }
}
