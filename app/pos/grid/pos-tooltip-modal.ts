/*
 * Lays a key hint over each part of the sale screen, placed by measuring the elements that are on
 * the page at that moment. The positions are plain pixels that don't follow the layout, so they
 * are kept in a signal and measured again when the window is resized. A click or a fresh press of
 * F1 closes the sheet.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { moveOutline, returnDownBackOutline } from 'ionicons/icons';
import { ModalService } from '../../platform/dialogs';
import { KeypressService } from '../../platform/keyboard';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ moveOutline, returnDownBackOutline });

/** Each bubble lies over the part of the sale screen that its key works on, so far down its height. */
const BUBBLES = [
  { key: 'F1', text: 'pos.tooltip.f1', over: 'sv-item-list', down: 0.92 },
  { key: 'F3', text: 'pos.tooltip.f3', over: '.sv-sale-search', down: 0.5 },
  { icon: 'move-outline', text: 'pos.tooltip.arrow', over: 'sv-item-list', down: 0.3 },
  { key: 'Enter', icon: 'return-down-back-outline', text: 'pos.tooltip.enter', over: 'sv-item-list', down: 0.5 },
  { key: 'F5', text: 'pos.tooltip.f5', over: 'sv-selected-items', down: 0.3 },
  { key: 'F11, Delete', text: 'pos.tooltip.backspace', over: 'sv-selected-items', down: 0.7 },
  { key: 'F2', text: 'pos.tooltip.f2', over: 'sv-contact', down: 0.5 },
  { key: 'F4', text: 'pos.tooltip.f4', over: '.sv-pay', down: 0.5 },
];

/**
 * Gives the centre point of each bubble; the styles shift it back by half its own size. A part at
 * left 100 and 400 wide, in a frame at left 20, gives 100 + 200 - 20 = 280.
 */
const placedBubbles = () =>
  BUBBLES.flatMap(bubble => {
    const part = document.querySelector(`sv-pos ${bubble.over}`)?.getBoundingClientRect();
    // Both rectangles are measured from the viewport, so the frame's corner is subtracted to get
    // offsets within the app.
    const frame = document.querySelector('ion-app')?.getBoundingClientRect();
    // An empty array makes flatMap drop the bubble, so a part that isn't on the page simply gets
    // no hint.
    if (!part || !frame) return [];
    return {
      ...bubble,
      left: part.left + part.width / 2 - frame.left,
      top: part.top + part.height * bubble.down - frame.top,
    };
  });

/** The key help: a see-through sheet over the sale screen. */
@Component({
  selector: 'sv-pos-tooltip-modal',
  imports: [SharedCommonModule],
  template: `
    @for (bubble of bubbles(); track bubble.text) {
      <p [style.left.px]="bubble.left" [style.top.px]="bubble.top">
        {{ bubble.text | translate }}
        @if (bubble.icon) {
          <ion-icon aria-hidden="true" [name]="bubble.icon" />
        }
        @if (bubble.key) {
          <b>({{ bubble.key }})</b>
        }
      </p>
    }
  `,
  styles: `
    ::ng-deep ion-modal.pos-tooltip-modal {
      --width: 100%;
      --height: 100%;
      --background: transparent;
      --border-radius: 0;
      --box-shadow: none;
    }

    p {
      position: absolute;
      display: flex;
      align-items: center;
      gap: 8px;
      margin: 0;
      padding: 8px var(--sv-gutter);
      border: 1px solid var(--sv-surface);
      border-radius: var(--sv-radius);
      color: var(--sv-surface);
      background: var(--sv-text);
      white-space: nowrap;
      translate: -50% -50%;
    }

    ion-icon {
      font-size: 24px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(click)': 'close()', '(window:resize)': 'place()' },
})
export class PosTooltipModal {
  /**
   * Measured while the component is being created, so the sale screen has to be rendered by then;
   * a part that appears later gets its bubble only at the next resize.
   */
  protected readonly bubbles = signal(placedBubbles());
  private readonly modals = inject(ModalService);

  constructor() {
    // This has to stay in the constructor: inject and takeUntilDestroyed without an argument both
    // need an injection context.
    inject(KeypressService)
      .watch('pos-tooltip-modal')
      .pipe(takeUntilDestroyed())
      .subscribe(event => {
        if (!event || event.key !== 'F1') return;
        event.preventDefault();
        event.stopPropagation();
        // A key that is held down sends repeated events. They are swallowed above like the first
        // one, but only a new press closes the sheet.
        if (!event.repeat) this.close();
      });
  }

  protected place(): void {
    this.bubbles.set(placedBubbles());
  }

  protected close(): void {
    void this.modals.modalEscape();
  }
}
