/*
 * Turns a stored document of any kind into labelled facts, amounts and bill prices for one common
 * template. `ViewedDocument` supplies the document, and its description supplies what differs by
 * kind: address, text keys, groups and edit refusals. Everything shown is computed from these, so
 * a document that is reread or changed by a deed redraws the page by itself.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { addIcons } from 'ionicons';
import { documentOutline, printOutline } from 'ionicons/icons';
import { DateTextPipe } from '../../core/ui';
import { AlertServices, ToastService } from '../../platform/alerts';
import type { DocumentKind } from '../../services/documents';
import { LoadState } from '../../widgets/load-state';
import { PageBar, RecordFacts, type Fact } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import { ItemTableComponent } from '../form';
import { DocumentPrinting } from '../paper';
import { billPriceLabel, type ViewRow } from './view-description';
import type { ViewedDocument } from './viewed-document';

addIcons({ documentOutline, printOutline });

/** The page that shows one stored document of any kind. What is marked `foot` stands below it. */
@Component({
  selector: 'sv-document-view',
  imports: [ItemTableComponent, LoadState, PageBar, RecordFacts, SharedCommonModule],
  providers: [DateTextPipe],
  templateUrl: './document-view.html',
  styleUrl: './document-view.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentView<Kind extends DocumentKind> {
  readonly viewed = input.required<ViewedDocument<Kind>>();

  protected readonly printing = inject(DocumentPrinting);
  private readonly alert = inject(AlertServices);
  private readonly dates = inject(DateTextPipe);
  private readonly router = inject(Router);
  private readonly toast = inject(ToastService);

  protected readonly description = computed(() => this.viewed().description);
  protected readonly document = computed(() => this.viewed().document());
  /**
   * The start of a text key: path "x" and label "date" give "database.x.view.date".
   */
  protected readonly texts = computed(() => `database.${this.description().path}.view.`);
  protected readonly address = computed(() => `/database/${this.description().path}`);

  /**
   * A description's `groups` needs a document, so it isn't asked while there is none.
   */
  protected readonly groups = computed(() => {
    const document = this.document();
    return document ? this.description().groups(document).map(this.facts) : [];
  });

  /**
   * A price of 0 becomes null. At 10 percent the mark is "(10%)"; at 0 percent it is "(%)" under
   * `aboveZero` and "(0%)" under `fromZero`.
   */
  protected readonly billPrices = computed(() =>
    (this.document()?.billPrices ?? []).map(entry => ({
      ...billPriceLabel(entry, this.description().rateMark),
      price: entry.price || null,
    })),
  );

  /**
   * A plain truth test would lose a subtotal of 0, which kinds with `showsZeroSubtotal` must show.
   * A missing subtotal is null for every kind.
   */
  protected readonly subtotal = computed(() => {
    const subtotal = this.document()?.subtotal;
    return subtotal || (subtotal === 0 && this.description().showsZeroSubtotal) ? subtotal : null;
  });

  /**
   * Both rows are kept even when their values are missing.
   */
  protected readonly remarks = computed(() =>
    this.facts([
      { label: 'document_remark', value: this.document()?.documentRemark },
      { label: 'shop_remark', value: this.document()?.remark },
    ]),
  );

  protected readonly author = computed(() =>
    this.facts([
      { label: 'user_name', value: this.document()?.user?.name },
      { label: 'branch_name', value: this.document()?.branch?.name },
    ]),
  );

  /**
   * The refusal is asked for at the click, against the document as it stands then. The edit page
   * replaces this one in the history, so going back doesn't return here.
   */
  protected edit(): void {
    const document = this.document();
    if (!document) return;
    const refusal = this.description().editRefusal?.(document);
    if (!refusal) void this.router.navigate([this.address(), 'edit', document._id], { replaceUrl: true });
    else if (refusal.as === 'alert') void this.alert.danger(refusal.message);
    else void this.toast.danger(refusal.message);
  }

  /**
   * An arrow function, because `groups` passes it to `map` without its `this`. It is assigned
   * after the computed fields that use it, which works since they run only when first read. A date
   * wins over a value, and `isBold` over a tag.
   */
  private readonly facts = (rows: ViewRow[]): Fact[] =>
    rows.map(({ label, value, date, isBold, tag }) => ({
      label: this.texts() + label,
      value: date ? this.dates.transform(date) : value,
      tag: isBold ? 'sv-accent' : tag,
    }));
}
