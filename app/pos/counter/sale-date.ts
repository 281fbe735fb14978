import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { differenceInCalendarDays, isSameDay } from 'date-fns';

export type DateStatus = 'today' | 'back' | 'forwards';

/** Looked at again and again: one timer until midnight would be late after the computer has slept. */
const CLOCK_INTERVAL = 30_000;

export function dateStatus(day: Date | undefined, now: Date): DateStatus {
  const days = day ? differenceInCalendarDays(day, now) : 0;
  return days < 0 ? 'back' : days > 0 ? 'forwards' : 'today';
}

/** The day that the next sale is booked on. Unless another is chosen it is today, also after midnight. */
@Injectable()
export class SaleDate {
  readonly today = signal(new Date(), { equal: isSameDay });
  private readonly chosen = signal<Date | undefined>(undefined);

  readonly receiptDate = computed(() => this.chosen() ?? this.today());
  readonly receiptDateStatus = computed(() => dateStatus(this.chosen(), this.today()));

  constructor() {
    const clock = setInterval(() => this.readClock(), CLOCK_INTERVAL);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  choose(day: Date): void {
    this.readClock();
    this.chosen.set(isSameDay(day, this.today()) ? undefined : day);
  }

  resetReceiptDate(): void {
    this.chosen.set(undefined);
  }

  readClock(): void {
    this.today.set(new Date());
  }
}
