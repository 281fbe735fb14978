/*
 * Shows a document's lines without letting them be changed. All that is shown follows from the one
 * input: an ordinary document gives its items as lines, while one whose itemType is document has
 * notes for items, which are reshaped into rows of their own. Without a document the list is
 * empty.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { medkitOutline } from 'ionicons/icons';
import type { DocumentSummary } from '../../../contracts/rules';
import type { TradeDocument } from '../../core/documents';
import { SharedCommonModule } from '../../widgets/shared';
import { categoryName } from './line-rules';

addIcons({ medkitOutline });

type MergedNote = DocumentSummary & { sentDate?: string; deliveryNote?: { sentDate?: string } | null };

/** The lines of a stored document, to be read. A note that merges others lists those. */
@Component({
  selector: 'sv-item-table-component',
  imports: [SharedCommonModule],
  templateUrl: './item-table-component.html',
  styleUrl: './item-table-component.css',
  host: { class: 'sv-section sv-selectable' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemTableComponent {
  readonly accDocumentModel = input<Pick<TradeDocument, 'items' | 'itemType' | 'status'> | null>();

  protected readonly lines = computed(() => this.accDocumentModel()?.items ?? []);
  protected readonly isReturned = computed(() => this.accDocumentModel()?.status === 'canceled_and_return');
  protected readonly categoryName = categoryName;

  /**
   * Undefined, not an empty list, for an ordinary document, so the two kinds can be told apart
   * even when nothing is listed.
   */
  protected readonly notes = computed(() => {
    if (this.accDocumentModel()?.itemType !== 'document') return undefined;
    return (this.lines() as MergedNote[]).map(note => {
      // An empty list of items counts as none here, and itemsLength is used instead.
      const count = note.items?.length || note.itemsLength;
      // The reference numbers come first, as in A1 / B2, and the number of products is shown only
      // when there are none. A discount of 10 or of -10 is shown as -10, and one of 0 as null.
      return {
        ...note,
        detail: [note.refNo, note.refNo2].filter(Boolean).join(' / ') || (count ? `สินค้า ${count} รายการ` : ''),
        discount: note.discountPrice ? -Math.abs(note.discountPrice) : null,
        sentDate: note.sentDate || note.deliveryNote?.sentDate,
      };
    });
  });
}
