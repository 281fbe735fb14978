export * from './item-picker';
export * from './line-pictures';
export { sortedLines, type LineSort, type PickedLine, type SelectorType } from './picked-lines';
