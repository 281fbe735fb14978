/*
 * Draws and stores groups of settings that are nothing but on and off. A concrete page supplies
 * two things: the defaults, whose keys become the form's controls, and the sections, which say
 * under which heading and texts an option appears. The shared base builds the form from the
 * defaults, fills it from a stored record and hands back its values as the next record. The
 * controls have to exist before the inherited start runs.
 */
import { ChangeDetectionStrategy, Component, Directive } from '@angular/core';
import { FormControl, FormRecord } from '@angular/forms';
import { SETTINGS_FORM } from '../form';
import {
  type BranchRecord,
  PERMISSION_SETTINGS,
  POS_SETTINGS,
  STOCK_NOTIFICATION_SETTINGS,
  optionsOf,
} from './branch-settings';
import { BranchSettingsPage } from './branch-settings-page';

/** A section of options. Its keys are relative to the page's group of texts. */
interface Section<Name> {
  texts: string;
  kind: 'toggle' | 'checkbox';
  /**
   * Name is tied to the keys of the page's defaults, so a misspelt option does not compile. The
   * reverse is not checked: a default that no section lists still gets a control and is still part
   * of what prepareData returns.
   */
  options: [name: Name, label: string, description: string][];
}

/** A group that is nothing but options to switch on and off. */
@Directive()
abstract class SwitchPage<Name extends string> extends BranchSettingsPage {
  /**
   * Starts empty, since the defaults are a field of the subclass and are not yet set while this
   * class's own fields are initialised.
   */
  readonly form = new FormRecord<FormControl<boolean>>({});
  protected abstract readonly defaults: Record<Name, boolean>;
  protected abstract readonly sections: Section<Name>[];

  /**
   * The controls come first because the start in SettingsFormPage disables the form for anyone but
   * a leader and begins loading. A control added after that would miss the disabling.
   */
  override ngOnInit(): void {
    for (const [name, usual] of Object.entries<boolean>(this.defaults))
      this.form.addControl(name, new FormControl(usual, { nonNullable: true }));
    super.ngOnInit();
  }

  protected setFormGroupValues(record: BranchRecord): void {
    // A reset also marks the controls as untouched and pristine, which setting the values alone
    // would not do.
    this.form.reset(optionsOf(this.defaults, record));
  }

  protected prepareData(): BranchRecord {
    // The raw value holds every control, whether enabled or disabled, so the record has no gaps.
    return this.form.getRawValue();
  }
}

/**
 * A further option needs a key in POS_SETTINGS and a row in a section here; its control, its
 * loading and its storing follow from the key.
 */
@Component({
  selector: 'sv-pos-setting-page',
  imports: [SETTINGS_FORM],
  templateUrl: './switch-pages.html',
  styleUrl: '../form/settings-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PosSettingPage extends SwitchPage<keyof typeof POS_SETTINGS> {
  readonly texts = 'pos_setting';
  protected readonly view = 'inventorySetting';
  protected readonly defaults = POS_SETTINGS;
  protected readonly sections: Section<keyof typeof POS_SETTINGS>[] = [
    {
      texts: 'pos_',
      kind: 'checkbox',
      options: [
        ['displayPricePerUnit', 'display_price_label', 'display_price_description'],
        ['displayCostPerUnit', 'display_cost_label', 'display_cost_label_description'],
      ],
    },
    {
      texts: 'stock_inventory_',
      kind: 'toggle',
      options: [
        [
          'disallowNegativeStockInventory',
          'disallow_negative_stock_inventory_title',
          'disallow_negative_stock_inventory_note',
        ],
      ],
    },
    {
      texts: 'report_',
      kind: 'toggle',
      options: [['skipReportCustomer', 'skip_report_customer_title', 'skip_report_customer_note']],
    },
  ];
}

@Component({
  selector: 'sv-notification-setting-page',
  imports: [SETTINGS_FORM],
  templateUrl: './switch-pages.html',
  styleUrl: '../form/settings-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationSettingPage extends SwitchPage<keyof typeof STOCK_NOTIFICATION_SETTINGS> {
  readonly texts = 'notification_setting';
  protected readonly view = 'calculationSetting';
  protected readonly defaults = STOCK_NOTIFICATION_SETTINGS;
  protected readonly sections: Section<keyof typeof STOCK_NOTIFICATION_SETTINGS>[] = [
    { texts: 'out_of_stock_', kind: 'toggle', options: [['inventoryStockMin', 'min_label', 'min_description']] },
  ];
}

@Component({
  selector: 'sv-permission-setting-page',
  imports: [SETTINGS_FORM],
  templateUrl: './switch-pages.html',
  styleUrl: '../form/settings-page.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PermissionSettingPage extends SwitchPage<keyof typeof PERMISSION_SETTINGS> {
  readonly texts = 'permission_setting';
  protected readonly view = 'inventorySetting';
  protected readonly defaults = PERMISSION_SETTINGS;
  /**
   * The switches are independent controls: turning toggleCostItem off leaves
   * displayCostItemInStaff as it was.
   */
  protected readonly sections: Section<keyof typeof PERMISSION_SETTINGS>[] = [
    {
      texts: 'remember_staff_',
      kind: 'checkbox',
      options: [
        ['rememberStaff', 'remember_staff_label', 'remember_staff_description'],
        ['inventory', 'inventory_label', 'inventory_description'],
      ],
    },
    {
      texts: 'cost_item_',
      kind: 'checkbox',
      options: [
        ['toggleCostItem', 'toggle_cost_label', 'toggle_cost_description'],
        ['displayCostItemInStaff', 'display_cost_staff_label', 'display_cost_staff_description'],
      ],
    },
  ];
}
