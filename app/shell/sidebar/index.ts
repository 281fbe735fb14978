export { entryOfAddress } from './entries';
export { Sidebar } from './sidebar';
