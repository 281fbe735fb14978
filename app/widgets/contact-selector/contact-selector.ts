import { CdkTrapFocus } from '@angular/cdk/a11y';
import {
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  type ElementRef,
  type OnDestroy,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { addIcons } from 'ionicons';
import { chevronBack, peopleOutline, search, warning } from 'ionicons/icons';
import type { Subscription } from 'rxjs';
import { type Contact, fillModel } from '../../core/records';
import { MenuService, ModalService, type SideMenu } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { KeypressService } from '../../platform/keyboard';
import { PartySync } from '../../services/people';
import { ContactSelectorActions, Requests, selectContactSelector, selectSelectorContacts } from '../../store';
import type { PickerTexts } from '../contact-picker';
import { ContactCreateModal, CustomerCreateModal } from '../create-dialogs';
import { Loading } from '../loading';
import { PartyAvatars, openPartyDialog } from '../party-parts';
import { CustomerHistoryModal } from '../purchase-history';
import { ScrollViewportComponent } from '../scroll-list';
import { SharedCommonModule } from '../shared';
import { ContactRow } from './contact-row';

addIcons({ chevronBack, peopleOutline, search, warning });

const MENU = 'contactSelector';
const VIEW = 'contact-selector';
const TYPING_PAUSE = 500;

/** The side menu in which a contact or customer is chosen, or made on the spot, for the party field that opened it. */
@Component({
  selector: 'sv-contact-selector',
  imports: [CdkTrapFocus, ContactRow, Loading, ScrollViewportComponent, SharedCommonModule],
  templateUrl: './contact-selector.html',
  styleUrl: './contact-selector.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactSelector implements SideMenu, OnDestroy {
  private readonly app = inject(AppServices);
  private readonly avatars = inject(PartyAvatars);
  private readonly changes = inject(ChangeDetectorRef);
  private readonly keypress = inject(KeypressService);
  private readonly menus = inject(MenuService);
  private readonly modals = inject(ModalService);
  private readonly partySync = inject(PartySync);
  private readonly requests = inject(Requests);
  private readonly store = inject(Store);

  protected readonly state = this.store.selectSignal(selectContactSelector);
  protected readonly contacts$ = this.store.select(selectSelectorContacts);
  protected readonly texts = computed(() => this.state().selectorText as PickerTexts);
  protected readonly isOpen = signal(false);
  protected readonly hasFailed = signal(false);
  /** What the list was made for; the field may be ahead of it. */
  protected readonly sought = signal('');
  protected searchText = '';

  private readonly searchField = viewChild<ElementRef<HTMLInputElement>>('searchField');
  private readonly list = viewChild<ScrollViewportComponent<Contact>>('list');
  private listedKind: string | undefined;
  private previousView: string | undefined;
  private previousFocus: Element | null = null;
  private keys: Subscription | undefined;
  private pause: ReturnType<typeof setTimeout> | undefined;
  private firstPage: Promise<void> | undefined;

  constructor() {
    this.menus.attach(MENU, this);
    inject(Actions)
      .pipe(ofType(ContactSelectorActions.resetContactSelector), takeUntilDestroyed())
      .subscribe(() => (this.searchText = ''));
    this.partySync.changed
      .pipe(takeUntilDestroyed())
      .subscribe(kind => this.isOpen() && kind === this.listedKind && this.search());
  }

  ngOnDestroy(): void {
    this.hide();
    this.menus.detach(MENU);
  }

  /** The list is read anew each time: a row from last time may carry a remark or a type that has changed since. */
  show(): void {
    if (this.isOpen()) return;
    if (this.listedKind !== this.state().currentContactType) this.searchText = '';
    this.listedKind = this.state().currentContactType;
    this.previousView = this.app.view;
    this.previousFocus = document.activeElement;
    this.app.view = VIEW;
    this.keys = this.keypress.watch(VIEW).subscribe(key => key instanceof KeyboardEvent && this.onKey(key));
    this.isOpen.set(true);
    this.search();
    // Drawn at once: the name follows the opening key without a pause, and its first letter must find the field.
    this.changes.detectChanges();
    this.focusSearch();
  }

  hide(): void {
    if (!this.isOpen()) return;
    clearTimeout(this.pause);
    this.keys?.unsubscribe();
    this.isOpen.set(false);
    this.giveBackKeyboard();
  }

  protected onInput(text: string): void {
    this.searchText = text;
    // The marked row belongs to the text before.
    this.list()?.setItemIndex(-1);
    clearTimeout(this.pause);
    this.pause = setTimeout(() => this.search(), TYPING_PAUSE);
  }

  protected search(): void {
    clearTimeout(this.pause);
    this.sought.set(this.searchText.trim());
    this.store.dispatch(ContactSelectorActions.resetSelectorContacts());
    this.list()?.reset();
    this.firstPage = this.readPage();
  }

  /** `isLoading` false keeps the list in sight. */
  protected async readPage(isLoading?: false): Promise<void> {
    this.hasFailed.set(false);
    const page = await this.requests.ask(
      ContactSelectorActions.requestSelectorContacts({ find: this.sought() || undefined, isLoading }),
      ContactSelectorActions.requestedSelectorContacts,
    );
    if (page.ok && page.isLate) return;
    this.hasFailed.set(!page.ok);
    this.list()?.updateScroll(page.ok && !page.answer.contacts.length);
    if (page.ok && !this.state().contacts.length) this.askCloud();
  }

  /** Closed first: whoever hears of the choice may open a dialog, and that one must find the page's keyboard. */
  protected choose(row: Contact): void {
    const avatar = this.avatars.of(row._id) || row.avatar || null;
    const contact = fillModel(Object.create(Object.getPrototypeOf(row) as object) as Contact, { ...row, avatar });
    this.hide();
    this.store.dispatch(ContactSelectorActions.selectedContact({ contact }));
  }

  protected async create(): Promise<void> {
    if (this.state().disabledCreate) return;
    const created = await (this.listedKind === 'contacts'
      ? this.chooseThrough(ContactCreateModal, 'contact-create-modal')
      : this.chooseThrough(CustomerCreateModal, 'customer-create-modal'));
    if (created) this.store.dispatch(ContactSelectorActions.resetContactSelector());
  }

  protected viewHistory(customer: Contact): void {
    void this.chooseThrough(CustomerHistoryModal, 'customer-history-modal', { customer });
  }

  private async chooseThrough(
    component: Parameters<typeof openPartyDialog>[1],
    name: string,
    inputs?: Record<string, unknown>,
  ): Promise<boolean> {
    const answer = await openPartyDialog<{ contact: Contact; customer: Contact }>(this.modals, component, name, inputs);
    const chosen = answer.submit && (answer.contact ?? answer.customer);
    // The menu may have been closed under the dialog.
    if (!this.isOpen()) this.giveBackKeyboard();
    else if (chosen) this.choose(chosen);
    else if (answer.submit === false) this.focusSearch();
    return !!chosen;
  }

  /** Whoever isn't found may have been entered at another till today. Entered anew, he would be without his allergies. */
  private askCloud(): void {
    if (!this.sought() || this.app.appStage.stage !== 'online') return;
    void this.partySync.sync(this.listedKind === 'contacts' ? 'contacts' : 'customers');
  }

  private giveBackKeyboard(): void {
    if (this.app.view !== VIEW) return;
    this.app.view = this.previousView;
    if (this.previousFocus instanceof HTMLElement) this.previousFocus.focus();
  }

  private focusSearch(): void {
    this.searchField()?.nativeElement.focus();
    this.searchField()?.nativeElement.select();
  }

  private onKey(event: KeyboardEvent): void {
    const action = this.actionOf(event);
    if (!action) return;
    event.preventDefault();
    // The page has the keyboard again before this key is through, and listens at the same window.
    event.stopImmediatePropagation();
    action();
  }

  private actionOf({ key, ctrlKey, metaKey, repeat, target }: KeyboardEvent): (() => unknown) | undefined {
    if (key === 'F8' || ((ctrlKey || metaKey) && key === 'n')) return () => undefined;
    if (key === 'F2' || key === 'Escape') return () => repeat || this.hide();
    if (key === 'F3') return () => this.focusSearch();
    if (key === 'ArrowUp') return () => this.list()?.previousScrollTo();
    if (key === 'ArrowDown') return () => this.markNext();
    const isOnButton = target instanceof Element && target.matches('button, ion-button');
    return key === 'Enter' && !isOnButton ? () => this.chooseMarked() : undefined;
  }

  /** Somebody who types a name and goes down at once means the first match, not the first row of the list before. */
  private async markNext(): Promise<void> {
    if (this.searchText.trim() !== this.sought()) this.search();
    await this.firstPage;
    this.list()?.nextScrollTo();
  }

  private async chooseMarked(): Promise<void> {
    await this.firstPage;
    const marked = await this.list()?.getCurrentItem();
    if (marked && this.isOpen()) this.choose(marked);
  }
}
