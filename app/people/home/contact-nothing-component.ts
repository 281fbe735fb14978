/*
 * Shows one group of two cards, for adding and for exporting contacts. Both are built once, when
 * the component is created.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { I18nService } from '../../platform/texts';
import { NavCardComponent } from '../../widgets/navigation-cards';
import { CONTACTS } from '../party-kinds';
import { taskCard } from './task-cards';

/** The tasks that are shown while no contact is open. */
@Component({
  selector: 'sv-contact-nothing-component',
  imports: [NavCardComponent],
  template: `<div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators" /></div>`,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContactNothingComponent {
  /**
   * Binds the first two arguments, so each call gives just the task and its target. It must stand
   * above navigators, which calls it during initialisation.
   */
  private readonly card = taskCard.bind(null, inject(I18nService), CONTACTS);
  protected readonly navigators = [[this.card('add_new_contact', 'create'), this.card('export_contact', 'export')]];
}
