/*
 * Shows cards that lead to the catalogue's tasks, or a panel for deleting picked products. The
 * picking goes on elsewhere: `SelectModeSubject` announces when it starts and ends, and the store
 * holds what was picked. A deletion runs from `removeProduct` through `deleteItems` to `cancel`,
 * which brings the cards back.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { medkitOutline } from 'ionicons/icons';
import { AlertServices } from '../../platform/alerts';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { InventoryServices } from '../../services/products';
import { InventoryActions, Rights, selectSelectedItems } from '../../store';
import { NavCardComponent, type NavCard } from '../../widgets/navigation-cards';
import { SharedCommonModule } from '../../widgets/shared';
import { Saving, SelectModeSubject, type SelectModeMessage } from '../../widgets/page-parts';
import { ViewMemory } from '../view/view-memory';
import { removeEach } from './product-removal';

addIcons({ medkitOutline });

/** The catalogue's tasks, shown while no product is open. Deleting several products happens here. */
@Component({
  selector: 'sv-item-nothing-component',
  imports: [SharedCommonModule, NavCardComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { class: 'sv-page' },
  styleUrl: '../../widgets/page-parts/columns.css',
  template: `
    @if (actionName() === 'idle') {
      <div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators()" /></div>
    } @else {
      <div class="sv-empty">
        <ion-icon name="medkit-outline" aria-hidden="true" />
        <p>{{ 'inventory.nothing.remove_item_description' | translate }}</p>
        <ion-button color="danger" [disabled]="saving.isBusy()" (click)="deleteItems()">
          {{ 'inventory.nothing.button.remove_item_submit' | translate }}
        </ion-button>
        <ion-button fill="clear" (click)="cancel()">{{ 'inventory.nothing.button.back' | translate }}</ion-button>
      </div>
    }
  `,
})
export class ItemNothingComponent {
  private readonly store = inject(Store);
  private readonly router = inject(Router);
  private readonly rights = inject(Rights);
  private readonly i18n = inject(I18nService);
  private readonly alerts = inject(AlertServices);
  private readonly spinner = inject(SpinnerService);
  private readonly items = inject(InventoryServices);
  private readonly selectedItems = this.store.selectSignal(selectSelectedItems);

  protected readonly saving = new Saving();
  /**
   * Decides between the cards and the delete panel. It changes together with a message on
   * `SelectModeSubject`, in `removeProduct` and `cancel`, so that panel and picking stay in step.
   */
  protected readonly actionName = signal<'idle' | 'remove'>('idle');
  // Filtered here: the cards' own mark would hide these tasks from staff who have been given the right to them.
  protected readonly navigators = computed((): NavCard[][] => [
    this.rights.may('changeProducts')
      ? [
          this.card('add_new_item', { url: '/inventory/create' }),
          this.card('import_item', { url: '/inventory/import' }),
          this.card('export_item', { url: '/inventory/export' }),
          this.card('remove_item', { method: () => this.removeProduct() }),
        ]
      : [],
    [
      this.pickingCard('barcode_setting', '/inventory/barcode', { multiple: true, type: 'barcode' }),
      this.pickingCard('price_tag_setting', '/inventory/price_tag', { multiple: true, type: 'priceTag' }),
      this.pickingCard('label_setting', '/inventory/label', { multiple: false, type: 'label' }),
    ],
    [this.pickingCard('item_report', '/inventory/report', { multiple: true })],
  ]);

  constructor() {
    inject(ViewMemory).forget();
    // Ends a picking that may still be on from the task shown before.
    SelectModeSubject.next({ bool: false });
    // Leaving in the middle of a deletion ends the picking too. `pickingCard` has to allow for
    // this message.
    inject(DestroyRef).onDestroy(() => SelectModeSubject.next({ bool: false }));
  }

  protected cancel(): void {
    SelectModeSubject.next({ bool: false });
    this.actionName.set('idle');
  }

  /**
   * Asks, deletes one product after the other, then reports. If one of three fails, the store
   * hears of two ids and the alert names the third.
   */
  protected deleteItems(): Promise<void> {
    return this.saving.run('changeProducts', async () => {
      // Read once, so that the number in the question and the products deleted agree even if the
      // selection changes while the dialog is open.
      const picked = this.selectedItems();
      if (!picked.length) return this.saving.refuse('inventory.nothing.toast.min');
      const message = this.i18n.text('inventory.nothing.alert.message', { value: picked.length });
      const submit = this.i18n.text('inventory.nothing.alert.submit');
      // A refusal leaves the panel and the selection as they are, so the user can go on picking.
      if (!(await this.alerts.ask({ message, submit, danger: true }))) return;
      // `deleteItem` is handed over without its object, so it must not depend on the caller for
      // its `this`.
      const { deleted, failed } = await this.spinner.during(() => removeEach(picked, this.items.deleteItem));
      // Only the products really deleted are announced, and nothing is sent when there are none.
      if (deleted.length) this.store.dispatch(InventoryActions.deletedItem({ item: deleted.map(({ _id }) => _id) }));
      // The panel closes before the outcome is told, even if some products could not be deleted.
      this.cancel();
      if (!failed.length) return this.saving.succeed('inventory.page.toast.cancelled_success');
      const value = failed.map(({ name }) => name).join('\n');
      await this.alerts.error(this.i18n.text('inventory.nothing.alert.not_deleted', { value }));
    });
  }

  /**
   * Only opens the panel; nothing is deleted before `deleteItems` has its confirmation.
   */
  private removeProduct(): void {
    SelectModeSubject.next({});
    this.actionName.set('remove');
  }

  private card(task: string, target: Pick<NavCard, 'url' | 'method'>): NavCard {
    // The task's name leads to its texts: `import_item` needs both
    // `inventory.nothing.import_item_title` and `inventory.nothing.import_item_name`, and so does
    // the pair for a new card.
    const [title, name] = ['title', 'name'].map(part => this.i18n.text(`inventory.nothing.${task}_${part}`));
    return { title, name, ...target };
  }

  /** Opens a page that works on products picked in the list. */
  private pickingCard(task: string, address: string, picking: SelectModeMessage): NavCard {
    // The order matters: navigating away destroys this component, which switches picking off.
    // Switched on any earlier, it would be undone at once. If a guard refuses the navigation, the
    // result is false and no picking starts.
    const method = async () => {
      if (await this.router.navigateByUrl(address, { replaceUrl: true }))
        SelectModeSubject.next({ bool: true, ...picking });
    };
    return this.card(task, { method });
  }
}
