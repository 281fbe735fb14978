import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { SharedCommonModule } from '../shared';

export interface Fact {
  /** A translation key. */
  label: string;
  /** Follows the label as it stands. */
  suffix?: string;
  value: string | null | undefined;
  /** The classes of a tag, for a value that is a state. */
  tag?: string;
}

/** What is known of a record, one line for each thing. */
@Component({
  selector: 'sv-record-facts',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <dl class="sv-section">
      @for (fact of facts(); track fact.label) {
        <div>
          <dt class="sv-quiet">{{ fact.label | translate }}{{ fact.suffix }}</dt>
          <dd class="sv-selectable">
            <span [class]="fact.tag">{{ fact.value || '-' }}</span>
          </dd>
        </div>
      }
    </dl>
  `,
  styles: `
    dl,
    dd {
      margin: 0;
      overflow-wrap: anywhere;
    }

    /* Below a heading the section around it is the card. */
    :host-context(.sv-section) dl {
      border: 0;
    }

    div {
      display: grid;
      grid-template-columns: minmax(0, 2fr) minmax(0, 3fr);
      gap: var(--sv-gutter);
      padding: 10px var(--sv-gutter);
      font-size: var(--sv-size-row);
    }

    div + div {
      border-top: var(--sv-hairline);
    }
  `,
})
export class RecordFacts {
  readonly facts = input.required<readonly Fact[]>();
}
