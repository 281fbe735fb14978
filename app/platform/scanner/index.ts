export type { ScanReport } from './scan-decoding';
export * from './scanner-service';
