/** Milliseconds of work after which the window gets a turn. */
const STRETCH = 20;

/** Lets the window draw and take keys. Not a timer, which a window in the background would wait a second for. */
function giveWay(): Promise<void> {
  return new Promise(resume => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resume();
    };
    port2.postMessage(undefined);
  });
}

/** Visits a long list in short stretches, between which the window stays usable. */
export async function eachPaced<Item>(
  items: Iterable<Item>,
  visit: (item: Item, index: number) => void,
  onPause?: (done: number) => void,
): Promise<void> {
  let done = 0;
  let since = performance.now();
  for (const item of items) {
    visit(item, done++);
    if (performance.now() - since < STRETCH) continue;
    onPause?.(done);
    await giveWay();
    since = performance.now();
  }
}
