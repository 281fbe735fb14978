import { VERSION_MARK } from '../../../contracts/deployment';

/** The version that runs. Empty in a page that was opened outside the program. */
export function programVersion(): string {
  return document.querySelector(`meta[name="${VERSION_MARK}"]`)?.getAttribute('content') ?? '';
}
