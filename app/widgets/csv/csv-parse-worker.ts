// Answers a text with the first slice of its rows, and each null with the next one.
import { type CsvSlice, slicesOf, splitCsv } from './split-csv';

let slices: CsvSlice[] = [];

addEventListener('message', ({ data }: MessageEvent<string | null>) => {
  if (data !== null) slices = slicesOf(splitCsv(data));
  postMessage(slices.shift());
});
