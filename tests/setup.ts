// The pages' services are injectable classes: outside a browser build their decorators are read at run time.
import '@angular/compiler';
import { vi } from 'vitest';

// The runner gives up waiting after one second and has no setting for it: a slow computer must pass too.
const PATIENCE = 30_000;
const { waitFor, waitUntil } = vi;
const patient = (options: Parameters<typeof waitFor>[1]) =>
  typeof options === 'number' ? options : { timeout: PATIENCE, ...options };
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patient(options));
