export * from './item-picker';
export type { LineSort, PickedLine, SelectorType } from './picked-lines';
