// Starts Savanto: installs what is missing, builds what has changed, opens the window.
import { setUp } from './setup.mjs';

setUp();

const { isStale, markBuilt } = await import('./stale.mjs');
if (isStale()) {
  console.log('Building Savanto ...');
  const began = new Date();
  const { buildPages, buildPrograms } = await import('./build.mjs');
  await Promise.all([buildPrograms(), buildPages()]);
  markBuilt(began);
}

process.env.NODE_ENV ??= 'production';
await import('../dist/host/start.js');
