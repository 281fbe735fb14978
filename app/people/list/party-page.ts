/*
 * Holds what the customer and contact pages share: the query, the open record and the reaction to
 * a click. Search text and syncs change the query signal, and PartyList begins anew with each new
 * object put there. The two pages differ in the PartyKind they pass to the constructor and in
 * whether they provide CustomerPicking.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router, RouterOutlet } from '@angular/router';
import { Actions, ofType } from '@ngrx/effects';
import { ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { PartySync } from '../../services/people';
import type { PageRequest } from '../../store';
import { CharIndexes } from '../../widgets/char-index';
import { PageBar, SearchBox, openRecordId } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { CONTACTS, CUSTOMERS, type PartyKind, type Person } from '../party-kinds';
import { CustomerPicking } from './customer-picking';
import { PartyList } from './party-list';

/** The list with its search and initials, beside whichever person or task is open. */
@Directive()
abstract class PartyPage {
  protected readonly texts: string;
  protected readonly query = signal<PageRequest>({});
  protected readonly currentId = openRecordId();
  /**
   * ContactPage provides none, so the injection is optional and a click there goes on to open the
   * person.
   */
  protected readonly picking = inject(CustomerPicking, { optional: true });

  private readonly search = viewChild(SearchBox);
  private readonly initials = viewChild(CharIndexes);
  private readonly app = inject(AppServices);
  private readonly router = inject(Router);
  private readonly sync = inject(PartySync);
  private readonly toast = inject(ToastService);

  // eslint-disable-next-line @angular-eslint/prefer-inject -- each page hands over its own kind
  protected constructor(protected readonly kind: PartyKind) {
    // The prefix of the page's text keys, for instance database.customer.page.
    this.texts = `database.${kind.name}.page`;
    this.app.view = kind.name;
    // After somebody is added, the search box is sent back to an empty search. takeUntilDestroyed
    // without an argument needs an injection context, so this has to stay in the constructor.
    inject(Actions)
      .pipe(ofType(...kind.additions), takeUntilDestroyed())
      .subscribe(() => this.search()?.seek(''));
    // Not awaited: the page is usable while the sync runs.
    void this.syncDatabase();
  }

  protected onSearchItems(find: string): void {
    // The initials are cleared because the new query replaces the old one whole, and a charIndex
    // in it is dropped.
    this.initials()?.clear();
    this.query.set({ find });
  }

  protected choose(person: Person): void {
    // Asked first, so that a deleted person can be neither ticked nor opened.
    if (person.isDeleted) void this.toast.danger('ลูกค้าถูกยกเลิกเรียบร้อยแล้ว');
    else if (this.picking?.isSelectMode()) this.picking.toggle(person);
    else this.open(`view/${person._id}`);
  }

  protected open(page: string): void {
    // Replaces the current history entry, so that stepping through many people doesn't fill the
    // way back.
    void this.router.navigateByUrl(`${this.kind.address}/${page}`, { replaceUrl: true });
  }

  /** Nobody waits for the network: the list shows who is known here, and is read anew when others have come. */
  private async syncDatabase(): Promise<void> {
    if (this.app.appStage.stage !== 'online') return;
    // The copy keeps find and charIndex but is a new object, which is what makes the list read
    // again. Without a truthy result the list is left alone.
    if (await this.sync.sync(this.kind.collection)) this.query.update(query => ({ ...query }));
  }
}

/**
 * Shared because both pages use the same template.
 */
const PARTS = [SharedCommonModule, RouterOutlet, CharIndexes, PageBar, PartyList, SearchBox];

/**
 * Provides one CustomerPicking for the list and for the tasks in its outlet, so that both see the
 * same select mode.
 */
@Component({
  selector: 'sv-customer-page',
  imports: PARTS,
  providers: [CustomerPicking],
  templateUrl: './party-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerPage extends PartyPage {
  constructor() {
    super(CUSTOMERS);
  }
}

@Component({
  selector: 'sv-contact-page',
  imports: PARTS,
  templateUrl: './party-page.html',
  styleUrl: '../../widgets/page-parts/columns.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactPage extends PartyPage {
  constructor() {
    super(CONTACTS);
  }
}
