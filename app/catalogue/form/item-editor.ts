/*
 * Two pages, one for adding and one for changing a product, on a base class that holds the way of
 * a save. Submitting checks the form, looks for another product of the same name and hands the
 * record to the subclass's write. After a successful write, finish first marks the editor as done
 * and then reports the success with the next address. Deleting, which only the edit page has, ends
 * in finish too.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, viewChild } from '@angular/core';
import { Store } from '@ngrx/store';
import { PictureCache } from '../../core/attachments';
import { AlertServices } from '../../platform/alerts';
import { whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { InventoryServices, type ItemData } from '../../services/products';
import { InventoryActions, Requests } from '../../store';
import { LoadState } from '../../widgets/load-state';
import { SharedCommonModule } from '../../widgets/shared';
import { PageBar, Saving } from '../../widgets/page-parts';
import { OpenSales, routedProduct } from '../shared';
import { ViewMemory } from '../view/view-memory';
import { ItemForm } from './item-form';

/** What adding and changing a product have in common: the checks before the write, and the way on after it. */
@Directive({ host: { class: 'sv-page' } })
abstract class ItemEditor {
  /** The group of its messages. */
  protected abstract readonly toasts: string;
  protected readonly saving = new Saving();
  protected readonly requests = inject(Requests);
  protected readonly items = inject(InventoryServices);
  protected readonly memory = inject(ViewMemory);

  /**
   * Undefined until the form is rendered, which on the edit page waits for the product; submit and
   * canDeactivate both allow for that.
   */
  protected readonly form = viewChild(ItemForm);
  /**
   * Set by finish alone. A saved form can still differ from what it was filled with, and without
   * this mark the page would count as changed when it is left.
   */
  private isDone = false;

  /**
   * True after a save or a deletion, while there is no form, and when nothing was changed.
   */
  canDeactivate(): boolean {
    return this.isDone || !this.form()?.isChanged();
  }

  /**
   * Stores the record and calls finish once that has worked. Leaving finish out after a failure
   * keeps the typed values protected by canDeactivate.
   */
  protected abstract write(item: ItemData): Promise<void>;

  protected submit(): Promise<void> {
    // The checks on the form come before the search for the name, so a faulty form costs no
    // lookup. Each refusal returns before write, and nothing is stored.
    return this.saving.run('changeProducts', async () => {
      const form = this.form();
      if (!form) return this.saving.fail();
      if (form.invalid()) return this.saving.refuse(`${this.toasts}.invalid`);
      if (form.invalidSpecialChars()) return this.saving.refuse('inventory.item_create.toast.special_chars');
      const item = form.prepareData();
      // The record's own _id goes along because a product being changed is itself stored under a
      // name; for a new product it is an empty string.
      if (await this.items.findItemNamed(item.name ?? '', item._id))
        return this.saving.refuse(`${this.toasts}.already_exist_item_name`);
      await this.write(item);
    });
  }

  protected finish(key: string, address: string): Promise<void> {
    // Has to come before succeed, which is given the address to go to: canDeactivate must already
    // say yes by then.
    this.isDone = true;
    return this.saving.succeed(key, address);
  }
}

@Component({
  selector: 'sv-item-create-component',
  imports: [SharedCommonModule, PageBar, ItemForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <sv-page-bar
      back="/inventory"
      saveText="inventory.item_create.button.submit"
      [isSaving]="saving.isBusy()"
      (save)="submit()"
    >
      <h1 class="sv-cut">{{ 'inventory.item_create.page_title' | translate }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body sv-body-reading"><sv-item-form (onSubmit)="submit()" /></div>
  `,
})
export class ItemCreateComponent extends ItemEditor {
  protected readonly toasts = 'inventory.item_create.toast';

  constructor() {
    super();
    // The form does not exist yet while the constructor runs, so the focus waits until the page is
    // shown.
    whenShown(() => this.form()?.focus());
  }

  protected async write(item: ItemData): Promise<void> {
    const saved = await this.requests.ask(InventoryActions.createItem({ item }), InventoryActions.createdItem);
    if (!saved.ok) return this.saving.fail(saved.code);
    // The record was sent with an empty _id, so the address can only be built from the answer.
    await this.finish('inventory.page.toast.created_success', this.memory.addressOf(saved.answer.newItem._id));
  }
}

@Component({
  selector: 'sv-item-edit-component',
  imports: [SharedCommonModule, PageBar, LoadState, ItemForm],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: '../shared/title.css',
  template: `
    @let item = routed.record();
    <sv-page-bar
      [back]="'/inventory/view/' + routed.id"
      [saveText]="item && 'inventory.item_edit.button.submit'"
      [isSaving]="saving.isBusy()"
      (save)="submit()"
    >
      @if (item?.pictureURL; as picture) {
        <img class="sv-thumbnail" alt="" [src]="picture | safePipe" />
      }
      <h1 class="sv-cut">{{ item?.name }}</h1>
    </sv-page-bar>
    <div class="sv-scroll sv-body sv-body-reading">
      @if (item) {
        <sv-item-form [item]="item" [deletable]="true" (onSubmit)="submit()" (onDelete)="delete()" />
      } @else {
        <sv-load-state [failure]="routed.failure()" (retry)="routed.load()" />
      }
    </div>
  `,
})
export class ItemEditComponent extends ItemEditor {
  protected readonly toasts = 'inventory.item_edit.toast';
  protected readonly routed = routedProduct();

  private readonly store = inject(Store);
  private readonly alerts = inject(AlertServices);
  private readonly i18n = inject(I18nService);
  private readonly openSales = inject(OpenSales);

  /**
   * Unlike creating, this calls the service directly and then tells the store about the product
   * that the service returned.
   */
  protected async write(data: ItemData): Promise<void> {
    const item = await this.items.updateItem(data);
    // productRecord adds the key only if the picture was changed in the form. A removed picture
    // has the key with the value undefined, so the test is for the key; a test of the value would
    // leave the old picture in the cache.
    if ('pictureURL' in data) PictureCache.ProductPictures[item._id] = data.pictureURL ?? '';
    this.store.dispatch(InventoryActions.updatedItem({ item }));
    await this.finish('inventory.page.toast.updated_success', this.memory.addressOf(item._id));
    this.openSales.warnAbout(item);
  }

  protected delete(): Promise<void> {
    return this.saving.run('changeProducts', async () => {
      const message = this.i18n.text('inventory.item_form.alert.confirm.message');
      const submit = this.i18n.text('inventory.item_form.alert.confirm.submit');
      // Declining ends the run with nothing deleted and isDone still false.
      if (!(await this.alerts.ask({ message, submit, danger: true }))) return;
      const request = InventoryActions.deleteItem({ item: { _id: this.routed.id ?? '' } });
      const deleted = await this.requests.ask(request, InventoryActions.deletedItem);
      if (!deleted.ok) return this.saving.fail(deleted.code);
      // Marks the editor as done as well, so unsaved changes to the deleted product do not hold
      // the user back.
      await this.finish('inventory.page.toast.cancelled_success', '/inventory');
    });
  }
}
