export { CALENDAR_VIEW } from './calendar-popover';
export type { DateValue } from './date-rules';
export * from './datepicker';
export * from './datepicker-input';
export * from './daterange-picker';
export * from './daterange-picker-input';
