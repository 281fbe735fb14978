export * from './label-paper-sizes';
export * from './report-text-pipe';
