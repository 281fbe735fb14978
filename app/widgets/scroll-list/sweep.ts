/** How far the pointer must travel on its first row, in rows, before a press is a sweep. */
const THRESHOLD = 0.4;

/** A press of the mouse that may go on over several rows, to tick them in one stroke. */
export class Sweep {
  private firstId: string | undefined;
  private lastId: string | undefined;

  constructor(
    private readonly pressY: number,
    private readonly rowHeight: number,
  ) {}

  /** The rows to report now that the pointer is over this one. */
  move(id: string, y: number): string[] {
    this.firstId ??= id;
    if (id === this.lastId) return [];
    const begins = this.lastId === undefined;
    if (begins && id === this.firstId && Math.abs(y - this.pressY) <= THRESHOLD * this.rowHeight) return [];
    this.lastId = id;
    return begins && id !== this.firstId ? [this.firstId, id] : [id];
  }
}
