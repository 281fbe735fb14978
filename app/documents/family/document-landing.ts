/*
 * Offers navigation cards for starting work on one kind of document. The injected description
 * supplies a card for creating one and, where the kind has a selection, a second card for that.
 * The cards are built once in the constructor, so their texts are those of that moment.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { I18nService } from '../../platform/texts';
import { NavCardComponent, type NavCard } from '../../widgets/navigation-cards';
import { DOCUMENT_DESCRIPTION, addressOf, type TaskCard } from './document-description';

/** The tasks that are shown while no document is open. */
@Component({
  selector: 'sv-document-landing',
  imports: [NavCardComponent],
  template: `<div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="navigators" /></div>`,
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DocumentLanding {
  private readonly description = inject(DOCUMENT_DESCRIPTION);
  private readonly i18n = inject(I18nService);
  protected readonly navigators: NavCard[][];

  constructor() {
    const { path, selection, isCreateNameFirst } = this.description;
    const create: TaskCard = { texts: `add_new_${path}`, path: 'create', isNameFirst: isCreateNameFirst };
    // The outer array holds one group, with one or two cards in it.
    this.navigators = [(selection ? [create, selection] : [create]).map(task => this.card(task))];
  }

  private card({ texts, path, isNameFirst }: TaskCard): NavCard {
    // With isNameFirst the two texts trade places: parts is then ['name', 'title'], so the card's
    // title takes the text whose key ends in _name.
    const parts = isNameFirst ? ['name', 'title'] : ['title', 'name'];
    const [title, name] = parts.map(part =>
      this.i18n.text(`database.${this.description.path}.nothing.${texts}_${part}`),
    );
    return { title, name, url: `${addressOf(this.description)}/${path}` };
  }
}
