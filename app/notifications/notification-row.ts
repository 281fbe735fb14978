import { ChangeDetectionStrategy, Component, computed, inject, input, resource } from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronForward } from 'ionicons/icons';
import { collectionOf, keyOf } from '../../contracts/rules';
import { AttachmentService, PictureCache } from '../core/attachments';
import { PLACEHOLDER_PICTURE } from '../core/records';
import type { NotificationRecord } from '../services/notifications';
import { SharedCommonModule } from '../widgets/shared';

addIcons({ chevronForward });

/** One notification, as the button that opens it. */
@Component({
  selector: 'button[svNotification]',
  imports: [SharedCommonModule],
  templateUrl: './notification-row.html',
  styleUrl: './notification-row.css',
  host: { type: 'button', class: 'sv-row', '[class.sv-chosen]': '!notification().readAt' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationRow {
  readonly notification = input.required<NotificationRecord>({ alias: 'svNotification' });
  /** With its title, and the arrow of a list's row. */
  readonly isFull = input(false);

  /** Plain and bold pieces in turn. Bold is all the Markdown that messages use; product names stay text. */
  protected readonly pieces = computed(() => (this.notification().message ?? '').split(/\*\*(.+?)\*\*/s));

  private readonly attachments = inject(AttachmentService);
  private readonly attachment = computed(() => this.notification().attachments as { id?: string; key?: string } | '');
  protected readonly picture = resource({
    params: this.attachment,
    loader: async ({ params }) => {
      const { id, key } = params || {};
      if (!id || !key) return '';
      // Under the product's id: the picture lies with the product, and the other pages may hold it already.
      const product = { _id: id, baseModelName: collectionOf(id), docId: keyOf(id) };
      const known = PictureCache.ProductPictures[id];
      const pictures = known === PLACEHOLDER_PICTURE ? {} : PictureCache.ProductPictures;
      return (await this.attachments.loadAttachment(pictures, key, 'image/jpg', [product]))[id];
    },
  });
}
