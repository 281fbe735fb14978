/** A stage of a pipeline that looks at each chunk on its way. */
export const tap = (look: (chunk: Uint8Array) => unknown) =>
  async function* (chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      look(chunk);
      yield chunk;
    }
  };

/** Passes a download's progress on once for each percent. */
export function eachPercent(
  tell: (bytes: number, total: number, percent: number) => void,
): (bytes: number, total: number) => void {
  let told = -1;
  return (bytes, total) => {
    const percent = Math.floor((100 * bytes) / total);
    if (percent !== told) tell(bytes, total, (told = percent));
  };
}
