export * from './item-picker';
export { sortedLines, type LineSort, type PickedLine, type SelectorType } from './picked-lines';
