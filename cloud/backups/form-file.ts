import { Refusal } from '../refusal';

const LONGEST_HEAD = 4096;

/** The content of a multipart form that holds one file of this name and nothing else, as it comes in. */
export async function* formFile(form: AsyncIterable<Buffer>, type: string, name: string): AsyncGenerator<Buffer> {
  const boundary = /^multipart\/form-data;.*?\bboundary="?([^";]+)/i.exec(type)?.[1];
  const invalid = () => new Refusal(400, 'request/invalid', `This is no form with the one file "${name}".`);
  if (!boundary) throw invalid();
  const end = `\r\n--${boundary}--`;
  const longestEnd = end.length + 2;
  let held: Buffer = Buffer.alloc(0);
  let isInFile = false;
  for await (const chunk of form) {
    held = Buffer.concat([held, chunk]);
    if (!isInFile) {
      const gap = held.indexOf('\r\n\r\n');
      if (gap < 0 && held.length < LONGEST_HEAD) continue;
      const head = held.toString('latin1', 0, Math.max(gap, 0));
      if (!head.startsWith(`--${boundary}\r\n`) || !head.includes(` name="${name}"`)) throw invalid();
      held = held.subarray(gap + 4);
      isInFile = true;
    }
    // The last bytes may be the form's own.
    if (held.length <= longestEnd) continue;
    yield held.subarray(0, -longestEnd);
    held = held.subarray(-longestEnd);
  }
  const rest = held.lastIndexOf(end);
  if (!isInFile || rest < 0) throw invalid();
  yield held.subarray(0, rest);
}
