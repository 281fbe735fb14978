/*
 * Derives what a row shows from its one input and reports clicks through outputs without a value,
 * so the listener has to know which row it bound. The computed values follow the identity of
 * `contact`: a record changed in place keeps its old ones.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { ribbon } from 'ionicons/icons';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { CustomerTag, PartyAvatar, type ShownParty, isCustomer, wayToReach } from '../party-parts';

addIcons({ ribbon });

/** One contact or customer in the side menu. */
@Component({
  selector: 'sv-contact-row',
  imports: [CustomerTag, IonIcon, PartyAvatar, TranslatePipe],
  host: { class: 'sv-row' },
  templateUrl: './contact-row.html',
  styleUrl: './contact-row.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactRow {
  readonly contact = input.required<ShownParty & { charIndex?: string | null }>();
  readonly chosen = output();
  readonly historyWanted = output();

  protected readonly isCustomer = computed(() => isCustomer(this.contact()));
  protected readonly wayToReach = computed(() => wayToReach(this.contact()));
  /**
   * A branch whose `_id` is `MAIN_BRANCH` gets the first tag, another branch the second, and other
   * contact types an empty string.
   */
  protected readonly branchTag = computed(() => {
    const { _id, contactType } = this.contact();
    if (contactType !== 'branch') return '';
    return _id === MAIN_BRANCH ? 'สาขาหลัก' : 'สาขาย่อย';
  });
}
