import { NgModule } from '@angular/core';
import { DaterangePicker } from './daterange-picker';
import { DaterangePickerInput } from './daterange-picker-input';

export { CALENDAR_VIEW } from './calendar-popover';
export type { DateValue } from './date-rules';
export * from './datepicker';
export * from './datepicker-input';
export * from './daterange-picker';
export * from './daterange-picker-input';

@NgModule({ imports: [DaterangePicker, DaterangePickerInput], exports: [DaterangePicker, DaterangePickerInput] })
export class DaterangePickerModule {}
