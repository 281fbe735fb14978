// Answers each text with its rows, in the order received.
import { splitCsv } from './split-csv';

addEventListener('message', ({ data }: MessageEvent<string | undefined>) => postMessage(splitCsv(data)));
