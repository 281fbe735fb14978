/*
 * Makes the bar of initials available under the folder's name.
 */
import { CharIndexes } from './char-indexes';

export { CharIndexes };
