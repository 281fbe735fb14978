import {
  CellStyleModule,
  ClientSideRowModelApiModule,
  ClientSideRowModelModule,
  ColumnAutoSizeModule,
  CustomEditorModule,
  LocaleModule,
  RenderApiModule,
  RowApiModule,
  RowSelectionModule,
  ScrollApiModule,
  TextEditorModule,
  TextFilterModule,
  TooltipModule,
  themeQuartz,
} from 'ag-grid-community';

/** The parts of the data grid that the pages use. It is large: import this folder from lazily loaded pages only. */
export const GRID_MODULES = [
  CellStyleModule,
  ClientSideRowModelApiModule,
  ClientSideRowModelModule,
  ColumnAutoSizeModule,
  CustomEditorModule,
  LocaleModule,
  RenderApiModule,
  RowApiModule,
  RowSelectionModule,
  ScrollApiModule,
  TextEditorModule,
  TextFilterModule,
  TooltipModule,
];

export const GRID_THEME = themeQuartz.withParams({
  // The grid's own typeface has no Thai letters.
  fontFamily: 'inherit',
  fontSize: 'var(--sv-size-row)',
  accentColor: 'var(--ion-color-primary)',
  foregroundColor: 'var(--sv-text)',
  borderColor: 'var(--sv-line)',
  headerBackgroundColor: 'var(--sv-ground)',
  headerTextColor: 'var(--sv-text-quiet)',
  headerFontSize: 'var(--sv-size-tiny)',
  headerFontWeight: 600,
  rowHeight: 'var(--sv-touch)',
});
