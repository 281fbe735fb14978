export { figureText, type CellForms, type Figure } from './cell-forms';
export * from './report-create-form';
export type { FactForms, FactGroup, ReportDescription, ReportFact } from './report-description';
export * from './report-form';
export * from './report-goods';
export * from './report-routes';
export * from './report-section';
export * from './report-template';
