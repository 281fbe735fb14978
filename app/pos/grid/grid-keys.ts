/** A scanner types its next character within this time; a hand doesn't. */
const BURST = 105;

const ARROWS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'];
const GRID_KEYS = [...ARROWS, 'F8', '+', '-', 'Delete', 'Backspace', 'Enter'];

export interface GridKey {
  key: string;
  repeat?: boolean;
  timeStamp: number;
  /** The text of the field that the key was pressed in; none outside a field. */
  fieldText?: string;
}

export interface GridKeyHandlers {
  isScanning(): boolean;
  /** The cashier wants to go on from the search bar into the tiles. */
  leaveField(): void;
  move(arrow: string): void;
  act(key: string): void;
}

/** Tells the keys that are meant for the tiles from those of a scanner and of the search bar. */
export class GridKeys {
  private keysInField = 0;
  private lastTyped = -Infinity;
  private waiting: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly grid: GridKeyHandlers) {}

  press({ key, repeat, timeStamp, fieldText }: GridKey): void {
    this.cancel();
    const isArrow = ARROWS.includes(key);
    const isInBurst = !isArrow && (timeStamp - this.lastTyped < BURST || this.grid.isScanning());
    if (key.length === 1 || key === 'Enter') this.lastTyped = timeStamp;

    if (!GRID_KEYS.includes(key) || isInBurst) this.keysInField = 0;
    else if (fieldText !== undefined) this.pressInField(!repeat && (!fieldText || key === 'ArrowDown'));
    else if (isArrow) this.grid.move(key);
    // Some barcodes begin with a sign: only the silence behind it tells that it was a key.
    else if (key.length === 1 && !repeat) this.waiting = setTimeout(() => this.grid.act(key), BURST);
    else if (!repeat) this.grid.act(key);
  }

  cancel(): void {
    clearTimeout(this.waiting);
  }

  private pressInField(isForGrid: boolean): void {
    this.keysInField = isForGrid ? this.keysInField + 1 : 0;
    if (this.keysInField < 2) return;
    this.keysInField = 0;
    this.grid.leaveField();
  }
}
