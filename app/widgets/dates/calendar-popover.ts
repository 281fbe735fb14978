import { ElementRef, LOCALE_ID, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { format } from 'date-fns';
import { addIcons } from 'ionicons';
import { arrowForward, chevronBack, chevronForward } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import { PopoverServices } from '../../platform/dialogs';
import { KeypressService } from '../../platform/keyboard';

addIcons({ arrowForward, chevronBack, chevronForward });

/** The name of both calendar popovers, and the view that owns the keyboard while one is open. */
export const CALENDAR_VIEW = 'datepicker-component';

/** A day as the calendar takes it. */
export function calendarDay(date: Date | undefined): string {
  return date ? format(date, 'yyyy-MM-dd') : '';
}

/** The calendar reports a day as its midnight in UTC: this is its midnight here. */
export function reportedDay(event: Event): Date {
  const day = (event as CustomEvent<Date>).detail;
  return new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate());
}

/** What the popovers for a day and for a period share: the calendar, the keys and the closing. */
export abstract class CalendarPopover<Answer> {
  /** Thai dates would count their years from the Buddhist era. */
  protected readonly locale = `${inject(LOCALE_ID)}-u-ca-gregory`;
  /** The calendar is fetched when it is first shown. */
  protected readonly isReady = signal(false);
  private readonly popovers = inject(PopoverServices);
  private isClosing = false;

  constructor() {
    this.showCalendar(inject(ElementRef).nativeElement).catch((error: unknown) =>
      Logger.error('calendar not shown', error),
    );
    inject(KeypressService)
      .watch(CALENDAR_VIEW)
      .pipe(takeUntilDestroyed())
      .subscribe(event => {
        if (!event || event.key !== 'Enter' || event.repeat) return;
        // A button of the bar that has the focus answers Enter itself.
        if (event.target instanceof Element && event.target.matches('.sv-calendar ion-button')) return;
        event.preventDefault();
        event.stopPropagation();
        this.confirm(event);
      });
  }

  abstract submit(): void;

  close(): void {
    void this.dismiss({});
  }

  /** Enter was pressed. */
  protected confirm(_event: KeyboardEvent): void {
    this.submit();
  }

  protected async dismiss(answer: Answer | Record<string, never>): Promise<void> {
    if (this.isClosing) return;
    this.isClosing = true;
    await this.popovers.dismiss(answer).catch((error: unknown) => Logger.warn('calendar not closed', error));
  }

  /** The focus goes to the chosen day, from where the arrow keys walk. */
  private async showCalendar(host: HTMLElement): Promise<void> {
    const loaded = import('cally').then(() => this.isReady.set(true));
    const presented = new Promise(done => document.addEventListener('ionPopoverDidPresent', done, { once: true }));
    await Promise.all([loaded, presented]);
    // The calendar draws its days after the frame that has brought it.
    for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
    if (!this.isClosing) host.querySelector<HTMLElement>('calendar-date, calendar-range')?.focus();
  }
}
