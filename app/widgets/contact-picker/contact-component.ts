import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  type OnDestroy,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonIcon } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronForward, warning } from 'ionicons/icons';
import type { PartyCollection } from '../../../contracts/rules';
import { ActionSheetService, ToastService } from '../../platform/alerts';
import { MenuService, ModalService, PopoverServices } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { CustomerServices, PartySync, type StoredAllergy } from '../../services/people';
import { ContactSelectorActions, selectSelectorContactType } from '../../store';
import { PartyAvatar, PartyAvatars, type ShownParty, isCustomer, openPartyDialog, wayToReach } from '../party-parts';
import { CustomerHistoryModal } from '../purchase-history';
import { type ContactAction, ContactActionsPopover } from './contact-actions-popover';
import { CustomerDrugAllergyModal } from './customer-drug-allergy-modal';
import { CustomerInformationModal } from './customer-information-modal';
import { type PickerTexts, textsFor } from './picker-texts';

addIcons({ chevronForward, warning });

export interface ContactChoice {
  /** Absent when the party was cleared. */
  model?: ShownParty;
  /** "panel" when the user made the change; absent when the page did. */
  from?: 'panel';
}

/** The party field of a sale or document: it shows who is chosen, and knows what a customer doesn't tolerate. */
@Component({
  selector: 'sv-contact',
  imports: [IonIcon, PartyAvatar, TranslatePipe],
  templateUrl: './contact-component.html',
  styleUrl: './contact-component.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactComponent implements OnDestroy {
  /** The user may not change the party; the page still may. */
  readonly disabled = input(false);
  /** Asks first whether to choose among the contacts or the customers. */
  readonly toggleModel = input(false);
  readonly useCustomerDatabase = input(false);
  /** The texts, or the key of their group. */
  readonly translate = input<PickerTexts | string>();
  readonly invalid = input(false);
  readonly disabledCreate = input(false);
  readonly menuName = input('contactSelector');
  /** False: a tap on a chosen party clears it. */
  readonly showActions = input(true);
  /** A row among rows, as in the cart; otherwise a field with a frame. */
  readonly flat = input(false);
  /** The user's own choice, before anything has been read about it. */
  readonly onChoice = output<ContactChoice>();
  /** For a customer it comes when his allergies have been read, or have turned out unreadable. */
  readonly onSelect = output<ContactChoice>();
  /** Allergies of the chosen customer that have become known since `onSelect`, such as another till has noted. */
  readonly onAllergiesAdded = output<StoredAllergy[]>();

  private readonly party = signal<ShownParty>({});
  /** Null when they couldn't be read. */
  private readonly allergies = signal<StoredAllergy[] | null>([]);

  readonly contact = this.party.asReadonly();
  readonly hasContact = computed(() => !!this.party()._id);
  readonly drugAllergies = computed(() => this.allergies() ?? []);
  /** The empty list then doesn't say that there are none. */
  readonly areAllergiesUnknown = computed(() => this.allergies() === null);

  protected readonly wayToReach = computed(() => wayToReach(this.party()));
  protected readonly allergyNames = computed(() =>
    this.drugAllergies()
      .map(({ name }) => name || '-')
      .join(', '),
  );
  protected readonly texts = computed<PickerTexts>(() => {
    const texts = this.translate();
    return (typeof texts === 'string' ? (this.i18n.translate.instant(texts) as PickerTexts) : texts) ?? {};
  });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly app = inject(AppServices);
  private readonly avatars = inject(PartyAvatars);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly menus = inject(MenuService);
  private readonly modals = inject(ModalService);
  private readonly partySync = inject(PartySync);
  private readonly popovers = inject(PopoverServices);
  private readonly sheets = inject(ActionSheetService);
  private readonly store = inject(Store);
  private readonly toast = inject(ToastService);
  private readonly listedKind = this.store.selectSignal(selectSelectorContactType);
  private isInit = true;
  /** Counts the choices: what is read for an earlier one is dropped. */
  private turn = 0;
  private choosing: Promise<void> | undefined;

  constructor() {
    this.partySync.allergiesChanged.pipe(takeUntilDestroyed()).subscribe(() => void this.refreshAllergies());
  }

  ngOnDestroy(): void {
    this.turn++;
    this.menus.close(this.menuName());
    this.store.dispatch(ContactSelectorActions.resetContactSelector());
  }

  /** Resolves when `onSelect` has been emitted, or a later choice has taken this one's place. */
  selectContact(model?: ShownParty | null, from?: 'panel'): Promise<void> {
    this.choosing = this.choose(model, from);
    // Nobody waits for the network: the choice is made with what is known here, and news follow it.
    if (isCustomer(model) && this.app.appStage.stage === 'online') void this.partySync.syncAllergies();
    return this.choosing;
  }

  reset(from?: 'panel'): void {
    if (!this.disabled()) void this.selectContact(undefined, from);
  }

  /** What a tap does. */
  async toggleContact(): Promise<void> {
    if (this.disabled()) return void this.toast.warning(`ไม่อนุญาตให้แก้ไขข้อมูล${this.texts().title ?? ''}`);
    if (this.hasContact()) return this.showActions() ? this.optionActions() : this.reset('panel');
    const usual = this.useCustomerDatabase() ? 'customers' : 'contacts';
    const kind = this.toggleModel() ? await this.selectContactsOrCustomers() : usual;
    if (kind) this.init(kind);
  }

  async optionActions(): Promise<void> {
    // The row is the anchor, also for a key: the kit looks at nothing but the event's target.
    const anchor = { target: this.element } as unknown as Event;
    const action = await this.popovers.create<ContactAction>(
      { component: ContactActionsPopover, event: anchor, side: 'top', alignment: 'center', arrow: false },
      'contact-actions-popover',
    );
    if (!action) return;
    if ('reset' in action) this.reset('panel');
    else if (action.type === 'drugAllergy') await this.openDrugAllergyModel(true);
    else if (action.type === 'history')
      await this.openCustomerModal(CustomerHistoryModal, 'customer-history-modal', { hideSubmit: true });
    else await this.openCustomerModal(CustomerInformationModal, 'customer-information-modal');
  }

  /** True when the user acknowledged the allergies, for which the button must be shown. */
  async openDrugAllergyModel(hideSubmit: boolean): Promise<boolean> {
    const name = 'customer-drug-allergy-modal';
    const isAcknowledged = await this.openCustomerModal(CustomerDrugAllergyModal, name, { hideSubmit });
    void this.refreshAllergies();
    return isAcknowledged;
  }

  private async choose(model?: ShownParty | null, from?: 'panel'): Promise<void> {
    const turn = ++this.turn;
    const party = model?._id ? { ...model } : {};
    // The same customer keeps his warning while it is read again.
    if (party._id !== this.party()._id) this.allergies.set([]);
    this.party.set(party);
    if (party._id) this.menus.close(this.menuName());
    if (from) this.onChoice.emit({ model: model ?? undefined, from });
    if (party._id) {
      const [allergies] = await Promise.all([this.readAllergies(party), this.avatars.load(party)]);
      if (turn !== this.turn) return;
      this.allergies.set(allergies);
    }
    this.onSelect.emit({ model: model ?? undefined, from });
  }

  private async openCustomerModal(
    component: Parameters<typeof openPartyDialog>[1],
    name: string,
    inputs?: Record<string, unknown>,
  ): Promise<boolean> {
    const customer = this.party();
    if (!isCustomer(customer)) return false;
    return (await openPartyDialog(this.modals, component, name, { customer, ...inputs })).submit === true;
  }

  private async selectContactsOrCustomers(): Promise<PartyCollection | false> {
    const buttons = [
      { text: 'เลือกจากข้อมูลผู้ติดต่อ', data: 'contacts' },
      { text: 'เลือกจากข้อมูลลูกค้า', data: 'customers' },
      { text: 'ปิด', role: 'cancel' },
    ];
    return (await this.sheets.ask<PartyCollection>({ header: 'เลือกประเภทผู้รับ', buttons })) ?? false;
  }

  /** The menu lists what is here at once; whoever comes from the cloud joins the list later. */
  private init(kind: PartyCollection): void {
    if (this.listedKind() !== kind) this.isInit = true;
    this.store.dispatch(
      ContactSelectorActions.setContactComponent({
        contactType: kind,
        selectorText: textsFor(kind, this.texts()),
        disabledCreate: this.disabledCreate(),
        method: contact => void this.selectContact(contact, 'panel'),
      }),
    );
    if (!this.menus.open(this.menuName()) || !this.isInit || this.app.appStage.stage !== 'online') return;
    this.isInit = false;
    void this.partySync.sync(kind);
  }

  private async refreshAllergies(): Promise<void> {
    const turn = this.turn;
    await this.choosing;
    const allergies = await this.readAllergies(this.party());
    // What was known stays when it can't be read again.
    if (!allergies || turn !== this.turn) return;
    const known = new Set(this.drugAllergies().map(({ keyword }) => keyword));
    const added = allergies.filter(({ keyword }) => !known.has(keyword));
    this.allergies.set(allergies);
    if (added.length) this.onAllergiesAdded.emit(added);
  }

  private async readAllergies(party: ShownParty): Promise<StoredAllergy[] | null> {
    if (!party._id || !isCustomer(party)) return [];
    // The service has reported the failure.
    return this.customers.getDrugAllergies(party._id).catch(() => null);
  }
}
