import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { addYears, format } from 'date-fns';
import type { DocumentLink } from '../../../contracts/rules';
import { ActionSheetService } from '../../platform/alerts';
import { PopoverServices } from '../../platform/dialogs';
import { CALENDAR_VIEW, Datepicker, type DatepickerAnswer } from '../../widgets/dates';

export const shortDay = (date: Date | string): string => format(date, 'dd/MM/yy');

/** What the views ask on the way from one document to the next. */
@Injectable({ providedIn: 'root' })
export class ChainSteps {
  private readonly popovers = inject(PopoverServices);
  private readonly router = inject(Router);
  private readonly sheets = inject(ActionSheetService);

  /** A day within a year from now; none when the calendar was closed. */
  async askDay(event: Event, title: string, preset?: string | null): Promise<Date | undefined> {
    const now = new Date();
    const [minDate, maxDate] = [addYears(now, -1), addYears(now, 1)];
    const componentProps = { title, clearText: '', minDate, maxDate, date: preset || now };
    const answer = await this.popovers.create<DatepickerAnswer>(
      { component: Datepicker, componentProps, event, side: 'top', alignment: 'end' },
      CALENDAR_VIEW,
    );
    return (answer?.submit && answer.date) || undefined;
  }

  /** Offers an issued document: as a PDF, or on its own page below `/database/{path}`. */
  async offer(
    { _id }: DocumentLink,
    path: string,
    texts: { header: string; pdf?: string; page: string },
    openPDF: (id: string) => Promise<void>,
  ): Promise<void> {
    const choice = await this.sheets.ask<'pdf' | 'page'>({
      header: texts.header,
      buttons: [
        { text: texts.pdf ?? 'เรียกดูเอกสาร (PDF)', data: 'pdf' },
        { text: texts.page, data: 'page' },
        { text: 'close', role: 'cancel' },
      ],
    });
    if (choice === 'pdf') await openPDF(_id ?? '');
    if (choice === 'page') await this.router.navigate(['/database', path, 'view', _id], { replaceUrl: true });
  }
}
